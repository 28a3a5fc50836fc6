/*
 * Checks a module file before it is used, by following the offsets and counts in it and throwing
 * at the first fault. SND_findModuleFault reads the head, then the objects, then the lists for
 * linking. Each object gets a RecordCheck, which marks every byte of the record with its use while
 * it goes through the slots and the program. FileParts is shared by all of them: it refuses parts
 * that overlap and collects the words that linking may change. The lists must come last, because
 * they are compared with what the objects have collected.
 */
#include "snd/module/check.h"

#include "snd/module/blocks.h"
#include "snd/module/services.h"
#include "snd/module/sound_slot.h"
#include "system/byte_order.h"

#include <set>

using namespace SndBlocks;

// Ends the check at the first fault.
struct ModuleFault
{
    // Leaves the check as the result of SND_findModuleFault, so it must point to text that
    // outlives the exception, such as a literal.
    const char* what;
};

static void demand(bool condition, const char* otherwise)
{
    if (!condition)
        throw ModuleFault{otherwise};
}

static constexpr const char* kCut = "is cut";

// A record of the file, wherever it lies.
template<class T>
static T readAt(std::span<const std::byte> bytes, std::size_t offset, const char* fault = kCut)
{
    // The offset is compared first, so that the subtraction can't wrap around for an offset behind
    // the end.
    demand(offset <= bytes.size() && sizeof(T) <= bytes.size() - offset, fault);
    T value;
    // Copied instead of cast, because the offset need not be aligned for T.
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

namespace
{

// What a service may do with the bytes of its block: the first ones hold counts and references that stay as
// they are, the others may be written by the program.
struct BlockSize
{
    std::size_t fixed, all;
};

// The parts of the file that were found, and the words in them that linking will change.
class FileParts
{
public:
    enum class Sharing : std::uint8_t
    {
        none,    // for parts that loading, linking or a program writes to
        readOnly // several objects can use the part, but only as a whole
    };
    // Enters a part, or finds the one that already begins there. With a part at 32 to 48, one at
    // 48 fits, one at 40 overlaps its neighbour, and one at 32 is accepted only if it has the same
    // size and both are read-only. A refused part stays in the map, which doesn't matter because
    // the check ends there.
    void add(std::size_t begin, std::size_t size, Sharing sharing)
    {
        const auto [part, isNew] = m_parts.emplace(begin, Part{size, sharing});
        const auto next = std::next(part);
        const bool fits = (next == m_parts.end() || begin + size <= next->first) &&
                          (part == m_parts.begin() || endOf(*std::prev(part)) <= begin);
        const bool isShared = part->second.sharing == Sharing::readOnly && sharing == Sharing::readOnly;
        demand(part->second.size == size && fits && (isNew || isShared), "has parts over each other");
    }
    // Offsets from the start of the file. The list of references must match its set exactly, while
    // a handle may go without an import or be named by several.
    std::set<std::size_t> references, handles;

private:
    struct Part
    {
        std::size_t size;
        Sharing sharing;
    };
    static std::size_t endOf(const std::pair<const std::size_t, Part>& part)
    {
        return part.first + part.second.size;
    }
    std::map<std::size_t, Part> m_parts; // by their begin
};

// Follows one object's record: who owns each of its bytes, and what its program does with them.
class RecordCheck
{
public:
    RecordCheck(std::span<const std::byte> resident, const SndObject& object, FileParts& parts);
    void run(std::span<const std::uint32_t> slotOffsets);

private:
    // What is known of a byte in the record. Results may go to free and written bytes, but not to
    // fixed ones, on which the sizes measured here depend.
    enum class Use : std::uint8_t
    {
        free,
        fixed,
        written
    };

    // Marks the bytes of one block. Because they must all be free, no two blocks can share a byte.
    void claim(std::size_t begin, BlockSize size);
    void checkSlots();
    void checkSoundSlot(std::size_t offset);
    void checkSounds(std::uint32_t list);
    void checkProgram();
    void checkStep(const SndStep& step);
    BlockSize measure(SndService service, std::size_t offset);
    // Checks only the alignment and the bounds, not who owns the word, since steps may read words
    // of other blocks. In a record of 64 bytes, 60 passes, but 62 and 64 don't.
    void checkWord(std::size_t offset) const;
    // Returns true if the service works on a slot that is claimed already, and false if its
    // operand is a block still to be measured. Throws if the service needs a slot and the offset
    // isn't one of the right kind.
    bool isSlot(SndService service, std::size_t offset) const;
    template<class T>
    T at(std::size_t offset) const
    {
        return readAt<T>(m_template, offset, "has an operand block outside its record");
    }

    // Blocks count from the start of the record, but the lists for linking count from the start of
    // the file: offset 32 in a record at 256 is entered as 288.
    void addReference(std::size_t offset)
    {
        m_parts.references.insert(m_object.recordTemplate.offset() + offset);
    }
    void addHandle(std::size_t offset) { m_parts.handles.insert(m_object.recordTemplate.offset() + offset); }

    const std::span<const std::byte> m_resident;
    const SndObject m_object;
    FileParts& m_parts;
    std::span<const std::byte> m_template;
    // One entry for each byte of the record.
    std::vector<Use> m_uses;
    std::map<std::size_t, SndService> m_slots; // and the service that reads each
    // Offsets in the record. They are filled by run before the program is checked, since isSlot
    // looks there.
    std::vector<std::size_t> m_soundSlots, m_instanceSlots;
};

} // namespace

RecordCheck::RecordCheck(std::span<const std::byte> resident, const SndObject& object, FileParts& parts)
    : m_resident(resident), m_object(object), m_parts(parts)
{
    constexpr std::size_t kLargest = 65536; // steps hold offsets of 16 bits
    const std::size_t begin = object.recordTemplate.offset();
    // The size must at least hold the head that checkSlots claims. The alignment of the record
    // matters because claim and checkWord test only offsets within it.
    demand(object.recordSize >= sizeof(SndRecord) && object.recordSize <= kLargest &&
               begin <= resident.size() && object.recordSize <= resident.size() - begin && begin % 4 == 0,
           "has a record outside the file");
    m_template = resident.subspan(begin, object.recordSize);
    parts.add(begin, object.recordSize, FileParts::Sharing::none);
    m_uses.resize(object.recordSize);
}

void RecordCheck::claim(std::size_t begin, BlockSize size)
{
    demand(begin % 4 == 0 && begin <= m_uses.size() && size.all <= m_uses.size() - begin,
           "has an operand block outside its record");
    for (std::size_t i = 0; i < size.all; ++i)
    {
        demand(m_uses[begin + i] == Use::free, "has operand blocks over each other");
        m_uses[begin + i] = i < size.fixed ? Use::fixed : Use::written;
    }
}

// The slots in front lie one behind the other.
void RecordCheck::checkSlots()
{
    claim(0, {sizeof(SndRecord), sizeof(SndRecord)});
    std::size_t next = sizeof(SndRecord);
    // The whole slot becomes fixed, so no step can direct its result there. A slot whose size
    // leaves the record is refused by claim.
    const auto add = [&](SndService reader, std::size_t size)
    {
        claim(next, {size, size});
        m_slots.emplace(next, reader);
        next += size;
    };
    if (m_object.hasReleaseSlot)
        add(SndService::takeReleased, sizeof(SndReleaseSlot));
    for (int i = 0; i < m_object.variableSlots; ++i)
    {
        addHandle(next);
        add(SndService::readVariable, sizeof(SndVariableSlot));
    }
    // This slot and the message slots tell their own size, which is read from the record before
    // they are claimed.
    if (m_object.hasParameterSlot)
        add(SndService::readParameter, at<SndParameterSlot>(next).size());
    for (int i = 0; i < m_object.messageSlots; ++i)
    {
        addHandle(next);
        add(SndService::takeReceived, at<SndMessageSlot>(next).size());
    }
}

void RecordCheck::checkSounds(std::uint32_t list)
{
    const char* const fault = "has a list of sounds outside the file";
    const auto count = readAt<std::int32_t>(m_resident, list, fault);
    // Having read the count, we know that 4 bytes follow the list's offset, so the subtraction
    // can't wrap around. Dividing the rest avoids a product that could overflow, and a negative
    // count is refused before it is converted.
    demand(count >= 0 && list % 4 == 0 &&
               std::size_t(count) <= (m_resident.size() - list - 4) / sizeof(SndSoundEntry),
           fault);
    // Read-only, so that several sound slots can name the same list.
    m_parts.add(list, 4 + std::size_t(count) * sizeof(SndSoundEntry), FileParts::Sharing::readOnly);
    for (std::size_t i = 0; i < std::size_t(count); ++i)
        demand(readAt<SndSoundEntry>(m_resident, list + 4 + i * sizeof(SndSoundEntry)).player < kSndPlayers,
               "has a sound without a player");
}

void RecordCheck::checkSoundSlot(std::size_t offset)
{
    const auto slot = at<SndSoundSlot>(offset);
    const std::size_t parameters = slot.parameterCount * sizeof(SndSlotParameter);
    // The last 8 bytes of the slot's head may be written by the program, and so may what follows
    // it: the parameters and, if the slot reports them, the times.
    claim(offset,
          {sizeof slot - 8, sizeof slot + parameters + (slot.reportsTimes ? sizeof(SndSlotTimes) : 0)});
    addReference(offset + offsetof(SndSoundSlot, sounds));
    checkSounds(slot.sounds.offset());
    // The record must start idle, without a player that it was never given.
    demand(slot.player == SndSoundSlot::kNoPlayer && slot.state == SndSoundSlot::State::stopped &&
               slot.previousState == SndSoundSlot::State::stopped,
           "has a sound that plays already");
    for (std::size_t i = 0; i < slot.parameterCount; ++i)
    {
        const std::size_t place = offset + sizeof slot + i * sizeof(SndSlotParameter);
        demand(at<SndSlotParameter>(place).parameter < SndParameter::count, "has an unknown parameter");
        // The first word of each entry tells which parameter it is and was just tested, so it is
        // taken back from the bytes that the program may write.
        std::fill_n(m_uses.begin() + std::ptrdiff_t(place), 4, Use::fixed);
    }
}

void RecordCheck::checkWord(std::size_t offset) const
{
    demand(offset % 4 == 0 && offset + 4 <= m_uses.size(), "uses a word outside its record");
}

// Returns how large a service's block is and how much of it must stay fixed, and tests the counts,
// indices and distances in it. It also enters the block's handles and references, but leaves the
// claiming to its caller, so it must run once for each block.
BlockSize RecordCheck::measure(SndService service, std::size_t offset)
{
    const char* const fault = "has a damaged operand block";
    // For blocks that end in a row of words. A sum of 3 values has a head of 4 bytes, so 16 bytes
    // in all, of which the 4 with the count are fixed. A count of zero is refused.
    const auto counted = [&](std::size_t head, std::size_t count, std::size_t fixed)
    {
        demand(count > 0, fault);
        return BlockSize{fixed, head + count * 4};
    };
    // Everything up to the count is fixed, as the count and the flag determine the layout. With 2
    // clamped parameters and 1 other word, 4 words of ranges, the other word and 2 values follow,
    // which makes 28 bytes.
    const auto clamped = [&](std::size_t place, std::size_t others)
    {
        const auto values = at<ClampedValues>(place);
        const std::size_t ranges = values.isClamped ? 2 * std::size_t(values.count) : 0;
        return BlockSize{place - offset + sizeof values,
                         place - offset + sizeof values + 4 * (ranges + others + values.count)};
    };

    using enum SndService;
    switch (service)
    {
    case takeWord:
        return {0, 4};
    case postMessage:
        addHandle(offset);
        return clamped(offset + offsetof(MessageBlock, parameters), 1);
    // Only run gets here, because isSlot answers for this service when a program calls it.
    case subInstance:
        addHandle(offset);
        // The reference is empty until there is an instance, so a file must not bring one.
        demand(!at<InstanceBlock>(offset).instance, fault);
        return clamped(offset + offsetof(InstanceBlock, parameters), 2);
    case stepCounter:
        return {0, sizeof(CounterBlock)};
    case random:
        return {0, sizeof(RandomBlock)};
    case shuffle:
    {
        const auto block = at<ShuffleBlock>(offset);
        checkWord(offset + block.trigger);
        demand(block.count > 0 && block.position < block.count && block.wrapped <= 1, fault);
        // Any element size but 1 counts as 2. The elements are rounded up to whole words: 5
        // elements of 2 bytes take 10 bytes and claim 12.
        const std::size_t bytes = block.count * std::size_t(block.elementSize == 1 ? 1 : 2);
        return {offsetof(ShuffleBlock, value), sizeof block + (bytes + 3) / 4 * 4};
    }
    case weightedChoice:
    {
        const auto block = at<ChoiceBlock>(offset);
        const std::size_t table = block.table.offset() + sizeof(Weights);
        // The count is also the length of the table, so it must be positive before it is
        // converted, and both it and the table's reference lie in the fixed part.
        demand(block.count > 0 && block.table && table <= m_resident.size() &&
                   std::size_t(block.count) <= m_resident.size() - table,
               fault);
        addReference(offset);
        m_parts.add(block.table.offset(), sizeof(Weights) + std::size_t(block.count),
                    FileParts::Sharing::readOnly);
        return {offsetof(ChoiceBlock, value), sizeof block};
    }
    case rangeTrigger:
        return {0, sizeof(RangeBlock)};
    case timer:
        return {0, sizeof(TimerBlock)};
    case firstActive:
    {
        const auto block = at<FirstActiveBlock>(offset);
        checkWord(offset + block.flags);
        // The flags lie in a row, so the first and the last suffice: at distance 40 with 3 flags,
        // the last is at 48. A count of zero is taken as 1 here to keep the distance from going
        // below the first, and is refused by the next line.
        checkWord(offset + block.flags + 4 * std::size_t(std::max<int>(block.count, 1)) - 4);
        return counted(sizeof block, block.count, 4);
    }
    case anyActive:
    case minimum:
    case maximum:
    case sum:
        return counted(sizeof(Values), at<Values>(offset).count, 4);
    case envelope:
    {
        const auto block = at<EnvelopeBlock>(offset);
        checkWord(offset + block.gate);
        // Both indices may equal the count, which is one behind the last segment.
        demand(block.count > 0 && block.segment <= block.count && block.releaseSegment >= 0 &&
                   block.releaseSegment <= block.count,
               fault);
        const std::size_t size = sizeof block + block.count * sizeof(EnvelopeSegment);
        // All of it is fixed, the segments included, so no result can go into an envelope.
        return {size, size};
    }
    case curve:
    {
        const auto block = at<CurveBlock>(offset);
        const auto table = readAt<Curve>(m_resident, block.curve.offset(), fault);
        // Any type other than bytes and words counts as 32-bit elements. Ten words thus need 20
        // bytes behind the table's head.
        const std::size_t width = table.type == Curve::Type::bytes   ? 1
                                  : table.type == Curve::Type::words ? 2
                                                                     : 4;
        // A scale that is not a number fails both comparisons and is refused too. The head was
        // read from within the file, so the subtraction can't wrap around.
        demand(block.curve && block.curve.offset() % 4 == 0 && table.count > 0 &&
                   table.lowest <= table.highest && table.scale >= 0 && table.scale <= 65536 &&
                   table.count * width <= m_resident.size() - block.curve.offset() - sizeof table,
               fault);
        addReference(offset);
        // Read-only, because several blocks can use one curve.
        m_parts.add(block.curve.offset(), sizeof table + table.count * width, FileParts::Sharing::readOnly);
        return {4, sizeof block};
    }
    case delay:
    {
        const auto block = at<DelayBlock>(offset);
        checkWord(offset + block.input);
        // The delay in milliseconds, which follows the input.
        checkWord(offset + block.input + 4);
        demand(block.writeIndex <= block.length && block.readIndex <= block.length, fault);
        // The length and both indices are fixed, so they still fit the line when the program runs.
        // The words behind them may be written.
        return counted(sizeof block, block.length, offsetof(DelayBlock, lastDelay));
    }
    case select:
        return counted(sizeof(SelectBlock), at<SelectBlock>(offset).count, 4);
    case route:
    {
        const auto block = at<RouteBlock>(offset);
        // Outputs are numbered from 1, so 0 and negative numbers are refused as well.
        demand(block.current >= 1 && block.current <= block.count, fault);
        return counted(sizeof block, block.count, 4);
    }
    case scaledProduct:
        return counted(sizeof(ScaledBlock), at<ScaledBlock>(offset).count, 4);
    case oscillator:
        return {0, sizeof(OscillatorBlock)};
    case glide:
        return {0, sizeof(GlideBlock)};
    case limitedSum:
        return counted(sizeof(LimitedSumBlock), at<LimitedSumBlock>(offset).count, 4);
    case flooredDifference:
    case cappedProduct:
        return {0, sizeof(BoundBlock)};
    case difference:
    case product:
    case quotient:
    case remainder:
    case minimumOfTwo:
    case maximumOfTwo:
    case sumOfTwo:
        return {0, sizeof(PairBlock)};
    case productOfThree:
        return {0, sizeof(ThreeBlock)};
    case writeVariable:
        addHandle(offset);
        // The handle is fixed, so that a result can't replace the variable that linking puts
        // there.
        return {sizeof(SndHandle), sizeof(VariableBlock)};
    default:
        throw ModuleFault{"calls an unknown service"};
    }
}

// Services that work on what the object's lists name.
bool RecordCheck::isSlot(SndService service, std::size_t offset) const
{
    const auto isIn = [&](const std::vector<std::size_t>& offsets)
    { return std::ranges::find(offsets, offset) != offsets.end(); };
    switch (service)
    {
    case SndService::takeReleased:
    case SndService::readParameter:
    case SndService::readVariable:
    case SndService::takeReceived:
    {
        const auto slot = m_slots.find(offset);
        // A slot serves only the service it was laid out for: a variable slot, for example, can't
        // be read as a message slot.
        demand(slot != m_slots.end() && slot->second == service, "reads a slot that it doesn't have");
        // An object may have a parameter slot without parameters, as long as no step reads it.
        demand(service != SndService::readParameter || at<SndParameterSlot>(offset).count > 0,
               "reads a parameter that it doesn't have");
        return true;
    }
    case SndService::destroyRecord:
        // There is one owner block, and run has claimed it.
        demand(offset == m_object.owner, "destroys a record that it doesn't have");
        return true;
    case SndService::soundSlot:
        demand(isIn(m_soundSlots), "plays in a sound slot that it doesn't have");
        return true;
    case SndService::subInstance:
        demand(isIn(m_instanceSlots), "uses an instance slot that it doesn't have");
        return true;
    default:
        return false;
    }
}

// A copy may read any word of the record. Slots were claimed before the program, so several steps
// can use one. All other steps claim their block here, so a second step on the same block is
// refused.
void RecordCheck::checkStep(const SndStep& step)
{
    if (step.operation == SndStep::kCopy)
        checkWord(step.operand);
    else if (!isSlot(SndService(step.operation), step.operand))
        claim(step.operand, measure(SndService(step.operation), step.operand));
}

void RecordCheck::checkProgram()
{
    // Offsets in the record that steps write to.
    std::vector<std::size_t> results;
    const std::size_t begin = m_object.program.offset();
    // Stops at the end step or, if there is none, when readAt meets the end of the resident part.
    for (std::size_t offset = begin;; offset += sizeof(SndStep))
    {
        const auto step = readAt<SndStep>(m_resident, offset, "has a program without an end");
        if (step.operation == SndStep::kEnd)
        {
            // The end step belongs to the part. Objects that share a program begin at the same
            // offset and find the same end, so the sizes agree.
            m_parts.add(begin, offset + sizeof step - begin, FileParts::Sharing::readOnly);
            break;
        }
        checkStep(step);
        // Zero means that the step keeps no result. It can't be a real target, since the record's
        // head lies there and is fixed.
        if (step.result)
            results.push_back(step.result);
    }
    // Behind the steps, since a result may go to the block of a later one.
    for (const std::size_t result : results)
    {
        // Must come before the test of the uses, which would otherwise read past the end of them.
        checkWord(result);
        demand(std::all_of(m_uses.begin() + std::ptrdiff_t(result),
                           m_uses.begin() + std::ptrdiff_t(result) + 4,
                           [](Use use) { return use != Use::fixed; }),
               "writes over a count or a reference");
    }
}

// The order matters: the sound and instance slots must be claimed and listed before the program,
// whose steps are compared with them.
void RecordCheck::run(std::span<const std::uint32_t> slotOffsets)
{
    checkSlots();
    // Only the words from destroy on may be written by the program.
    claim(m_object.owner, {offsetof(SndOwner, destroy), sizeof(SndOwner)});
    // The offsets of the sound slots come first, and the rest belong to instance slots. With 2
    // sound slots and 3 offsets, the last one is an instance slot.
    for (std::size_t i = 0; i < slotOffsets.size(); ++i)
        if (i < m_object.soundSlots)
        {
            checkSoundSlot(slotOffsets[i]);
            m_soundSlots.push_back(slotOffsets[i]);
        }
        else
        {
            claim(slotOffsets[i], measure(SndService::subInstance, slotOffsets[i]));
            m_instanceSlots.push_back(slotOffsets[i]);
        }
    checkProgram();
}

// The objects lie one behind the other, and the size of each leads to the next, so it must be
// checked before anything behind the object's head is read.
static void checkObjects(std::span<const std::byte> resident, const SndModuleImage& head, FileParts& parts)
{
    std::size_t offset = head.firstObject;
    for (int i = 0; i < head.objectCount; ++i)
    {
        const auto object = readAt<SndObject>(resident, offset);
        demand(offset % 4 == 0 && object.size() <= resident.size() - offset, kCut);
        // What the object's size leaves behind its head is the list of slot offsets, of 4 bytes
        // each.
        std::vector<std::uint32_t> slotOffsets((object.size() - sizeof object) / 4);
        for (std::size_t k = 0; k < slotOffsets.size(); ++k)
            slotOffsets[k] = readAt<std::uint32_t>(resident, offset + sizeof object + 4 * k);
        parts.add(offset, object.size(), FileParts::Sharing::none);
        // The object's own event can be filled in by an import, like the handles in its record.
        parts.handles.insert(offset + offsetof(SndObject, event));
        RecordCheck(resident, object, parts).run(slotOffsets);
        offset += object.size();
    }
}

// Linking changes exactly the words that the objects expect it to.
static void checkLists(std::span<const std::byte> file, std::span<const std::byte> resident,
                       const SndModuleImage& head, FileParts& parts)
{
    const char* const fault = "has a list outside the file";
    // The lists are read from the whole file, so they may lie behind the resident part, but the
    // names of the imports may not.
    const auto references = readAt<std::uint32_t>(file, head.pointers, fault);
    demand(references == parts.references.size(), "has a wrong list of references");
    parts.add(head.pointers, 4 + 4 * std::size_t(references), FileParts::Sharing::readOnly);
    // Each reference is crossed off, so a repeated one fails. As the numbers agree, none can be
    // left over: with 288 and 320 expected, a list of 288 and 288 fails at its second entry.
    for (std::size_t i = 0; i < references; ++i)
        demand(parts.references.erase(readAt<std::uint32_t>(file, head.pointers + 4 + 4 * i, fault)) == 1,
               "has a wrong list of references");

    const auto imports = readAt<std::uint32_t>(file, head.imports, fault);
    parts.add(head.imports, 4 + sizeof(SndModuleImport) * std::size_t(imports), FileParts::Sharing::readOnly);
    for (std::size_t i = 0; i < imports; ++i)
    {
        const auto import =
            readAt<SndModuleImport>(file, head.imports + 4 + i * sizeof(SndModuleImport), fault);
        // The value isn't needed. The read makes sure that the 4 bytes in front of the text exist,
        // without which the subspan would start outside.
        readAt<std::uint32_t>(resident, import.name, fault);
        const auto text = resident.subspan(import.name + 4);
        const auto end = std::ranges::find(text, std::byte(0));
        demand(parts.handles.contains(import.handle) && end != text.end(), "has an import without a name");
        // The 5 bytes are the word in front of the text and the zero behind it, so the name abc
        // takes 8. Imports may share a name.
        parts.add(import.name, std::size_t(end - text.begin()) + 5, FileParts::Sharing::readOnly);
    }
}

const char* SND_findModuleFault(std::span<const std::byte> file)
{
    try
    {
        const auto head = readAt<SndModuleImage>(file, 0);
        // The resident part must hold the head and lie within the file before it is cut out, as
        // everything about the objects is measured against it.
        demand(head.residentSize >= sizeof head && head.residentSize <= file.size(), kCut);
        const auto resident = file.first(head.residentSize);
        FileParts parts;
        parts.add(0, sizeof head, FileParts::Sharing::none);
        // An offset of zero means that there is no such bank.
        for (const SndModuleImage::Bank& bank : head.banks)
            if (bank.offset)
            {
                // Banks lie behind the resident part, so they can't overlap an object or a record.
                demand(bank.offset >= head.residentSize && bank.offset % 4 == 0 &&
                           bank.offset <= file.size() && bank.size <= file.size() - bank.offset,
                       kCut);
                parts.add(bank.offset, bank.size, FileParts::Sharing::none);
            }
        checkObjects(resident, head, parts);
        checkLists(file, resident, head, parts);
    }
    catch (const ModuleFault& fault)
    {
        return fault.what;
    }
    return "";
}
