/*
 * Tests the structure of a bank and turns the indices in its links and items into pointers. The
 * order of the items and the chains of placements are tested first, on plain numbers. Only then
 * does the resolver walk the links, and after them the items. It keeps the first fault and carries
 * on to the end of the current item, so each step has to guard its own lookups.
 */
#include "anim/bank/bank_check.h"

#include "anim/bank/visit_item.h"

namespace Animation
{

namespace
{

// Gives each index its item.
class Resolver
{
public:
    explicit Resolver(BankFile& bank) : m_bank(bank) {}

    // What is wrong with the first item that is not sound; "" when all are.
    std::string resolveAll()
    {
        for (ItemLink& link : m_bank.links)
            resolve(link);
        // The loop above only records a fault. It is looked at here, before the first item could
        // be blamed for it.
        if (m_fault)
            return std::string("a link ") + m_fault;
        for (const auto& item : m_bank.items)
        {
            resolve(item->successorLink);
            // An exit with first 10 and count 3 needs at least 13 links. The sum is taken as
            // size_t, so it cannot wrap at 16 bits.
            for (const BankItem::Exit& exit : item->exits)
                check(std::size_t(exit.first) + exit.count <= m_bank.links.size(),
                      "has an exit that leads nowhere");
            visitItem(*item, [&](auto& known) { resolve(known); });
            if (m_fault)
                return item->name + " " + m_fault;
        }
        return "";
    }

private:
    void check(bool good, const char* fault)
    {
        if (!good && !m_fault)
            m_fault = fault;
    }

    template<class Item>
    void resolve(ItemReference<Item>& reference)
    {
        // An index past the end leaves the pointer as it was, which is null after reading. The
        // cast gives null for an item of another class.
        if (reference.index < m_bank.items.size())
            reference.item = dynamic_cast<const Item*>(m_bank.items[reference.index].get());
        check(reference.item, "names an item that does not exist, or of another type");
    }
    void resolve(ItemLink& link)
    {
        const bool toSequence = link.kind == ItemLink::Kind::sequence;
        if (!toSequence && link.kind != ItemLink::Kind::moveGroup)
            return;
        resolve(link.target);
        // The target refers to the base class, which any item satisfies, so its type has to be
        // compared with the link's kind here.
        check(link.target.item &&
                  link.target->type == (toSequence ? ItemType::sequence : ItemType::moveGroup),
              "leads to an item of another type");
    }

    void resolve(Sequence& sequence)
    {
        check(!sequence.segments.empty(), "has no clip");
        const Sequence::Segment* before = nullptr;
        // The first clip begins at 0 and each later one exactly where the one before hands over. A
        // clip must also hand over after it begins.
        for (const Sequence::Segment& segment : sequence.segments)
        {
            check(segment.timeScale > 0 && segment.overlap >= 0 && segment.begin() < segment.handOver() &&
                      segment.begin() == (before ? before->handOver() : 0),
                  "has clips that do not follow each other");
            before = &segment;
        }
    }
    void resolve(BankItem2& script)
    {
        check(script.heldSequence < m_bank.items.size() &&
                  m_bank.items[script.heldSequence]->type == ItemType::sequence,
              "names no sequence that holds the ball");
    }
    void resolve(SpeedSet& set)
    {
        check(!set.clips.empty(), "is empty");
        for (SpeedSet::Clip& clip : set.clips)
            resolve(clip.sequence);
    }
    void resolve(SpeedGroup& row)
    {
        check(!row.entries.empty(), "is empty");
        for (SpeedGroup::Entry& entry : row.entries)
            resolve(entry.sequence);
    }
    void resolve(MoveGroup& group)
    {
        check(!group.rows.empty(), "is empty");
        for (MoveGroup::Row& row : group.rows)
            resolve(row.group);
    }
    void resolve(ItemList& list)
    {
        for (ItemReference<BankItem>& item : list.items)
            resolve(item);
    }
    void resolve(SceneKeys& scene)
    {
        for (const SceneKeys::Key& key : scene.keys)
            check(key.channel < 8, "has a key for a ninth channel");
    }

    BankFile& m_bank;
    const char* m_fault = nullptr;
};

// Every chain ends, and its members know its first.
bool areChainsSound(const std::vector<ItemPlacement>& placements)
{
    const std::size_t count = placements.size();
    std::vector<bool> reached(count);
    for (std::size_t head = 0; head < count; ++head)
    {
        if (placements[head].chainHead >= count || placements[head].member >= count)
            return false;
        if (placements[head].chainHead != head)
            continue;
        // A step outside the list, an item met twice or a member that names another head breaks
        // the chain. If 0 leads to 1 and 1 back to 0, the second visit finds 0 reached, which ends
        // the walk.
        for (std::size_t at = head; at != ItemPlacement::kEnd; at = placements[at].next)
        {
            if (at >= count || reached[at] || placements[at].chainHead != head)
                return false;
            reached[at] = true;
        }
    }
    // An item left over names a head that is not its own head, or whose chain does not lead to it.
    return std::find(reached.begin(), reached.end(), false) == reached.end();
}

bool isBefore(const std::unique_ptr<BankItem>& a, const std::unique_ptr<BankItem>& b)
{
    return std::pair(a->type, a->category) < std::pair(b->type, b->category);
}

} // namespace

std::vector<std::int32_t> ANIM_findFirstItems(const BankFile& bank)
{
    std::vector<std::int32_t> first(BankFile::kTypes * bank.categories, -1);
    // Going backwards makes the lowest index the last one stored. With 3 categories, type 2 and
    // category 1 use entry 2 * 3 + 1 = 7.
    for (std::size_t i = bank.items.size(); i-- > 0;)
        first[std::size_t(bank.items[i]->type) * bank.categories + bank.items[i]->category] = std::int32_t(i);
    return first;
}

std::string ANIM_checkBankFile(BankFile& bank)
{
    // This has to come first, because ANIM_findFirstItems() uses the category as an index without
    // a test.
    const bool counted = std::all_of(bank.items.begin(), bank.items.end(),
                                     [&](const auto& item) { return item->category < bank.categories; });
    if (!counted || !std::is_sorted(bank.items.begin(), bank.items.end(), isBefore) ||
        bank.firstItems != ANIM_findFirstItems(bank))
        return "is not in order";
    if (!areChainsSound(bank.placements))
        return "has a broken chain";
    return Resolver(bank).resolveAll();
}

} // namespace Animation
