/*
 * Reads and writes a bank through one set of functions, in which the stream's direction decides
 * whether a field is filled or stored. An item consists of its type, a header common to all items,
 * and a body chosen by its class. Reading takes the parts in file order and has them checked as a
 * whole at the end. Writing builds the records first, because the text tables that precede them in
 * the file fill up meanwhile. The order of calls is the file format, so changing it affects both
 * directions.
 */
#include "anim/bank/bank_file.h"

#include "anim/bank/bank_check.h"
#include "anim/bank/bank_stream.h"
#include "anim/bank/visit_item.h"
#include "system/print.h"

namespace Animation
{

namespace
{

// Each record, for reading and writing.

// Whoever writes gives the items, and has numbered them.
template<class Item>
void index(BankStream& stream, ItemReference<Item>& reference)
{
    // Only the low 16 bits of the id are kept, which drops the bank number: id 0x00020005 becomes
    // index 5. Without a pointer, the index is stored as it stands.
    if (!stream.reading() && reference.item)
        reference.index = std::uint16_t(reference.item->id);
    stream.value(reference.index);
}

// The common part has 14 bytes and 2 of padding. A link to a sequence adds 4 bytes, one to a move
// group 12, other kinds none, so links can only be read one after another.
void record(BankStream& stream, ItemLink& link)
{
    std::uint16_t unused = 0;
    stream.beginRecord();
    stream.value(link.facingChange);
    stream.value(link.kind);
    stream.value(link.blendFrames);
    stream.value(link.time);
    index(stream, link.target);
    stream.value(unused);
    stream.align();
    if (link.kind == ItemLink::Kind::sequence)
    {
        stream.value(link.startFrame);
        stream.align();
    }
    else if (link.kind == ItemLink::Kind::moveGroup)
    {
        stream.value(link.speed);
        stream.value(link.phase);
        stream.value(link.way);
    }
}

// The floats follow the three indices directly, at offset 6, and the padding comes at the end,
// from 22 to 24 bytes. Copying the struct as a whole would not give this layout.
void record(BankStream& stream, ItemPlacement& placement)
{
    stream.beginRecord();
    stream.value(placement.member);
    stream.value(placement.next);
    stream.value(placement.chainHead);
    stream.value(placement.position.x);
    stream.value(placement.position.y);
    stream.value(placement.position.z);
    stream.value(placement.facing);
    stream.align();
}

void header(BankStream& stream, BankItem& item)
{
    stream.beginRecord();
    stream.text(stream.names, item.name);
    stream.value(item.flags);
    stream.value(item.category);
    stream.count<std::uint16_t>(item.exits);
    // The counts of all exits precede the first links of all exits, so these two loops cannot be
    // merged.
    for (BankItem::Exit& exit : item.exits)
        stream.value(exit.count);
    for (BankItem::Exit& exit : item.exits)
        stream.value(exit.first);
    stream.value(item.defaultLink);
    // The successor link begins a record of its own, so the header is padded before it. With one
    // exit it has 18 bytes and gets 2 more.
    stream.align();
    record(stream, item.successorLink);
}

// A name within the record.
void fixedName(BankStream& stream, std::string& name)
{
    // The name is filled up with zeros to 32 bytes. Writing accepts at most 31 characters, so that
    // a zero ends the name; reading also takes 32 characters without one.
    std::array<char, 32> text = {};
    if (name.size() >= text.size())
        stream.fail();
    else
        std::copy(name.begin(), name.end(), text.begin());
    stream.bytes(text.data(), text.size());
    if (stream.reading())
        name.assign(text.data(), std::find(text.begin(), text.end(), '\0'));
}

void record(BankStream& stream, Sequence::Segment& segment)
{
    std::uint32_t flags = segment.mirrored;
    fixedName(stream, segment.clipName);
    stream.value(segment.offset);
    stream.value(segment.firstFrame);
    stream.value(segment.lastFrame);
    stream.value(segment.overlap);
    stream.value(segment.facingOffset);
    stream.value(segment.timeScale);
    stream.value(flags);
    // Only the lowest bit counts. Others are dropped on reading.
    segment.mirrored = flags & 1;
}

void record(BankStream& stream, Sequence::Track& track)
{
    stream.beginRecord();
    fixedName(stream, track.name);
    stream.value(track.kind);
    stream.value(track.timeOffset);
    stream.value(track.startFrame);
    stream.value(track.endFrame);
    stream.value(track.timeScale);
    stream.align();
}

void record(BankStream& stream, SequenceEvent& event)
{
    stream.beginRecord();
    stream.value(event.kind);
    stream.value(event.frame);
    // The kind decides which fields follow. For an unknown one the end of the event cannot be
    // found, so the stream fails.
    const EventLayout* const layout = EVENT_layout(event.kind);
    if (!layout)
        return stream.fail();
    std::size_t at = 0;
    for (const std::size_t size : *layout)
        if (size == kEventText)
            stream.text(stream.texts, event.text);
        else if (size)
        {
            // Values are packed in the file but aligned within the words. For sizes 2 and 4, the
            // first lies at 0, and (2 + 3) / 4 * 4 = 4 puts the second at 4. A text takes no room
            // there.
            at = (at + size - 1) / size * size;
            stream.bytes(reinterpret_cast<std::byte*>(event.words.data()) + at, size);
            at += size;
        }
    stream.align();
}

void record(BankStream& stream, Sequence::Correction& correction)
{
    stream.beginRecord();
    stream.value(correction.kind);
    stream.value(correction.fromFrame);
    stream.value(correction.toFrame);
    stream.align();
    stream.value(correction.dx);
    // Kind 0 has both distances and kind 1 ends after dx. Any other kind has no known length.
    if (correction.kind == 0)
        stream.value(correction.dz);
    else if (correction.kind != 1)
        stream.fail();
}

// The fields add up to 20 bytes, so a key needs no padding.
void record(BankStream& stream, BankItem2::Key& key)
{
    stream.value(key.keyFrame);
    stream.value(key.endFrame);
    stream.value(key.distance);
    stream.value(key.angle);
    stream.value(key.height);
    stream.value(key.lob);
}

template<class Item>
void record(BankStream& stream, ItemReference<Item>& reference)
{
    index(stream, reference);
    stream.align();
}

// Declared ahead because records() must see this overload at its own definition.
// Argument-dependent lookup does not search the unnamed namespace when the template is used later.
void record(BankStream& stream, std::unique_ptr<BankItem>& item);

template<class List>
void records(BankStream& stream, List& list)
{
    for (auto& entry : list)
        record(stream, entry);
}

void body(BankStream& stream, Sequence& sequence)
{
    // All four counts precede the first list. Together they fill 4 bytes, so no padding is needed.
    stream.count<std::uint8_t>(sequence.segments);
    stream.count<std::uint8_t>(sequence.tracks);
    stream.count<std::uint8_t>(sequence.events);
    stream.count<std::uint8_t>(sequence.corrections);
    records(stream, sequence.segments);
    records(stream, sequence.tracks);
    records(stream, sequence.events);
    records(stream, sequence.corrections);
}

void body(BankStream& stream, BankItem2& script)
{
    stream.count<std::uint8_t>(script.keys);
    stream.count<std::uint8_t>(script.events);
    stream.value(script.heldSequence);
    records(stream, script.keys);
    records(stream, script.events);
}

void body(BankStream& stream, SpeedSet& set)
{
    stream.count<std::uint8_t>(set.clips);
    stream.align();
    for (SpeedSet::Clip& clip : set.clips)
        record(stream, clip.sequence);
}

void body(BankStream& stream, SpeedGroup& row)
{
    stream.count<std::uint8_t>(row.entries);
    stream.align();
    for (SpeedGroup::Entry& entry : row.entries)
        record(stream, entry.sequence);
}

void body(BankStream& stream, MoveGroup& group)
{
    stream.value(group.direction);
    stream.value(group.leftTolerance);
    stream.value(group.rightTolerance);
    // The count includes the repeated first row, which the loader adds.
    auto count = std::uint8_t(group.rows.size() + 1);
    // Three rows are stored as 4. At most 254 rows fit, since 255 would give 256, which wraps to 0
    // in a byte.
    if (count != group.rows.size() + 1)
        stream.fail();
    stream.value(count);
    stream.align();
    // A stored 0 is treated like 1 and gives no rows; a plain subtraction would wrap to a huge
    // size.
    group.rows.resize(std::max<std::size_t>(count, 1) - 1);
    for (MoveGroup::Row& row : group.rows)
        record(stream, row.group);
}

void body(BankStream& stream, ItemList& list)
{
    stream.count<std::uint8_t>(list.items);
    stream.align();
    records(stream, list.items);
}

void body(BankStream& stream, SceneKeys& scene)
{
    stream.count<std::uint32_t>(scene.keys);
    for (SceneKeys::Key& key : scene.keys)
    {
        for (std::uint16_t* word : {&key.keyFrame, &key.unused, &key.channel, &key.eventFlag})
            stream.value(*word);
        for (float* number : {&key.inValue, &key.outValue, &key.inTangent, &key.outTangent})
            stream.value(*number);
    }
}

std::unique_ptr<BankItem> makeItem(ItemType type)
{
    switch (type)
    {
    case ItemType::sequence:
        return std::make_unique<Sequence>();
    case ItemType::ballScript:
        return std::make_unique<BankItem2>();
    case ItemType::speedSet:
        return std::make_unique<SpeedSet>();
    case ItemType::speedGroup:
        return std::make_unique<SpeedGroup>();
    case ItemType::moveGroup:
        return std::make_unique<MoveGroup>();
    case ItemType::list:
        return std::make_unique<ItemList>();
    case ItemType::sceneKeys:
        return std::make_unique<SceneKeys>();
    }
    // Reached when the file holds a number that is no item type, such as the 0 that a failed read
    // leaves.
    return nullptr;
}

void record(BankStream& stream, std::unique_ptr<BankItem>& item)
{
    // The type is constant within an item, so it is read into a local first and then decides which
    // class to create.
    ItemType type = item ? item->type : ItemType{};
    stream.value(type);
    if (!item)
        item = makeItem(type);
    if (!item)
        return stream.fail();
    header(stream, *item);
    // The body's padding counts from its own beginning, not from that of the successor link, which
    // header() handles last.
    stream.beginRecord();
    visitItem(*item, [&](auto& known) { body(stream, known); });
}

struct Header
{
    std::uint32_t unused = 0, items = 0, categories = 0, links = 0, names = 0, texts = 0, memory = 0;
};

void record(BankStream& stream, Header& header)
{
    for (std::uint32_t* word : {&header.unused, &header.items, &header.categories, &header.links,
                                &header.names, &header.texts, &header.memory})
        stream.value(*word);
}

// What is wrong with the file, "" when it is sound.
std::string read(BankStream& stream, BankFile& bank)
{
    Header header;
    record(stream, header);
    stream.readPool(stream.names, header.names);
    stream.readPool(stream.texts, header.texts);
    bank.categories = header.categories;
    // The product is formed in 64 bits, so that a huge category count cannot wrap to a small one
    // that passes the size test.
    stream.resize(bank.firstItems, std::uint64_t(header.categories) * BankFile::kTypes);
    for (std::int32_t& first : bank.firstItems)
        stream.value(first);
    stream.resize(bank.links, header.links);
    records(stream, bank.links);
    stream.resize(bank.placements, header.items);
    records(stream, bank.placements);
    stream.resize(bank.items, header.items);
    records(stream, bank.items);
    // This must precede the check, which dereferences the items: after a failure some of them may
    // still be null.
    if (stream.failed())
        return "is damaged or cut off";

    return ANIM_checkBankFile(bank);
}

} // namespace

std::optional<BankFile> ANIM_readBankFile(std::span<const std::byte> file, std::string_view source)
{
    BankStream stream(file);
    std::optional<BankFile> bank(std::in_place);
    const std::string fault = read(stream, *bank);
    if (fault.empty())
        return bank;
    PRINT_message("ANIM_readBankFile - %.*s: %s\n", int(source.size()), source.data(), fault.c_str());
    return std::nullopt;
}

std::vector<std::byte> ANIM_writeBankFile(BankFile& bank)
{
    bank.categories = 0;
    // The table needs the highest category plus one: categories 0 and 4 give 5, and those between
    // get -1. The items are not sorted here, so the caller has to supply them in order, or the
    // reader refuses the file.
    for (const auto& item : bank.items)
        bank.categories = std::max(bank.categories, item->category + 1u);
    bank.firstItems = ANIM_findFirstItems(bank);
    BankStream rest;
    for (std::int32_t& first : bank.firstItems)
        rest.value(first);
    records(rest, bank.links);
    records(rest, bank.placements);
    records(rest, bank.items);

    BankStream file;
    Header header{.items = std::uint32_t(bank.items.size()),
                  .categories = bank.categories,
                  .links = std::uint32_t(bank.links.size()),
                  .names = std::uint32_t(rest.names.bytes.size()),
                  .texts = std::uint32_t(rest.texts.bytes.size())};
    record(file, header);
    for (TextPool* const pool : {&rest.names, &rest.texts})
        file.bytes(pool->bytes.data(), pool->bytes.size());
    std::vector<std::byte> all = file.written();
    all.insert(all.end(), rest.written().begin(), rest.written().end());
    // A failed stream goes on appending, so one test at the end covers all records.
    return rest.failed() ? std::vector<std::byte>() : all;
}

} // namespace Animation
