#include "anim/bank/bank.h"

#include "anim/bank/visit_item.h"
#include "anim/pose/pose.h"
#include "system/print.h"

namespace Animation
{

namespace
{

// Banks that are loaded. An id names one of them.
std::array<const SequenceBank*, 5> s_banks = {};

// What the clips say about an item; those that it needs come before it. Gives what is wrong, if anything.
const char* prepareItem(Sequence& sequence, const MOPoseEngine& poses)
{
    for (Sequence::Segment& segment : sequence.segments)
    {
        segment.clip = POSE_findAnimation(poses, segment.clipName);
        if (!segment.clip)
            return " plays a clip that does not exist";
    }
    for (Sequence::Segment& segment : sequence.segments)
    {
        segment.startFacing = MATCHMATH_wrapTurn(sequence.getFacingAt(segment.begin(), false));
        const float first = float(segment.firstFrame) * segment.timeScale;
        segment.preRollTurn = POSE_getFacingAt(*segment.clip, first, segment.mirrored) -
                              POSE_getFacingAt(*segment.clip, 0, segment.mirrored);
    }
    // From 2 on it says where he looks in the end, 4 being where he did in the beginning.
    ItemLink& next = sequence.successorLink;
    if (next.facingChange >= 2)
    {
        const float facing = next.facingChange - 4;
        next.facingChange = 0;
        next.facingChange = facing - sequence.getFacingAt(next.time, false);
    }
    for (Sequence::Track& track : sequence.tracks)
        track.record = POSE_findBankClip(poses, track.kind, track.name);
    return nullptr;
}

const char* prepareItem(SpeedSet& set, const MOPoseEngine&)
{
    return ANIM_prepareSpeedSet(set) ? nullptr : " has a clip without speed";
}

const char* prepareItem(SpeedGroup& row, const MOPoseEngine&)
{
    MOVEGROUP_prepare(row);
    return nullptr;
}

const char* prepareItem(MoveGroup& group, const MOPoseEngine&)
{
    MOVEGROUP_prepare(group);
    return nullptr;
}

const char* prepareItem(BankItem&, const MOPoseEngine&)
{
    return nullptr;
}

} // namespace

SequenceBank::SequenceBank(BankFile file, std::uint16_t id) : m_file(std::move(file)), m_id(id)
{
    s_banks[id] = this;
}

SequenceBank::~SequenceBank()
{
    s_banks[m_id] = nullptr;
}

std::unique_ptr<SequenceBank> SequenceBank::load(std::span<const std::byte> file, std::string_view source,
                                                 const MOPoseEngine& poses)
{
    std::optional<BankFile> contents = ANIM_readBankFile(file, source);
    if (!contents)
        return nullptr;
    const auto free = std::find(s_banks.begin(), s_banks.end(), nullptr);
    std::string fault = "there are five banks already";
    if (free != s_banks.end())
    {
        std::unique_ptr<SequenceBank> bank(
            new SequenceBank(std::move(*contents), std::uint16_t(free - s_banks.begin())));
        fault = bank->prepare(poses);
        if (fault.empty())
            return bank;
    }
    PRINT_message("SequenceBank::load - %.*s: %s\n", int(source.size()), source.data(), fault.c_str());
    return nullptr;
}

std::string SequenceBank::prepare(const MOPoseEngine& poses)
{
    for (std::size_t i = 0; i < m_file.items.size(); ++i)
    {
        BankItem& item = *m_file.items[i];
        item.id = std::uint32_t(m_id) << 16 | std::uint32_t(i);
        item.bank = this;
        HASHTABLE_insert(m_names, item.name, &item);
        const char* fault = nullptr;
        visitItem(item, [&](auto& known) { fault = prepareItem(known, poses); });
        if (fault)
            return item.name + fault;
    }
    return "";
}

const Sequence* SequenceBank::getSequence(std::uint32_t itemId) const
{
    const std::size_t index = itemId & 0xFFFF;
    if (index >= m_file.items.size() || m_file.items[index]->type != ItemType::sequence)
        return nullptr;
    return static_cast<const Sequence*>(m_file.items[index].get());
}

const BankItem* SequenceBank::findItem(const Query& query, const BankItem* previous) const
{
    std::size_t at = 0;
    if (previous)
        at = (previous->id & 0xFFFF) + 1;
    else if (query.category >= 0 && std::uint32_t(query.category) < m_file.categories)
    {
        const std::int32_t first =
            m_file.firstItems[std::size_t(query.type) * m_file.categories + std::size_t(query.category)];
        if (first < 0)
            return nullptr;
        at = std::size_t(first);
    }
    for (; at < m_file.items.size(); ++at)
    {
        const BankItem& item = *m_file.items[at];
        if (item.type != query.type || (query.category >= 0 && item.category != query.category))
            return nullptr;
        const auto wanted = std::uint32_t(query.flags);
        if (query.exact && (item.flags & wanted) != wanted)
            continue;
        if (query.flags < 0 || (query.flags == 0 ? item.flags == 0 : (item.flags & wanted) != 0))
            return &item;
    }
    return nullptr;
}

std::size_t SequenceBank::getChainLength(std::uint32_t itemId) const
{
    std::size_t length = 0;
    for (std::size_t at = placement(itemId).chainHead; at != ItemPlacement::kEnd;
         at = m_file.placements[at].next)
        ++length;
    return length;
}

const BankItem* SequenceBank::getChainHead(std::uint32_t itemId) const
{
    return getChainEntry(itemId, 0);
}

const BankItem* SequenceBank::getChainEntry(std::uint32_t itemId, std::size_t number) const
{
    std::size_t at = placement(itemId).chainHead;
    while (number-- > 0 && at != ItemPlacement::kEnd)
        at = m_file.placements[at].next;
    return at == ItemPlacement::kEnd ? nullptr : m_file.items[m_file.placements[at].member].get();
}

float SequenceBank::getTurnBetween(std::uint32_t first, std::uint32_t other) const
{
    return MATCHMATH_wrapTurn(placement(other).facing - placement(first).facing);
}

PlaneHeading SequenceBank::getDisplacementBetween(std::uint32_t first, std::uint32_t other) const
{
    const PlaneHeading way = PLANE_distanceheading(placement(other).position, placement(first).position);
    return {way.distance, MATCHMATH_wrapTurn(way.heading - placement(first).facing)};
}

const ItemLink* BankItem::getDefaultLink() const
{
    return defaultLink < bank->links().size() ? &bank->links()[defaultLink] : nullptr;
}

std::span<const ItemLink> BankItem::getExitLinks(std::size_t exit) const
{
    if (exit >= exits.size())
        return {};
    return bank->links().subspan(exits[exit].first, exits[exit].count);
}

const BankItem* ANIM_getItem(std::uint32_t id)
{
    const std::uint32_t bank = id >> 16, index = id & 0xFFFF;
    if (bank >= s_banks.size() || !s_banks[bank] || index >= s_banks[bank]->items().size())
        return nullptr;
    return s_banks[bank]->items()[index].get();
}

const BankItem* MOVEGROUP_findByName(const SequenceBank& bank, std::string_view name)
{
    return HASHTABLE_find(bank.m_names, name);
}

} // namespace Animation
