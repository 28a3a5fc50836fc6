/*
 * Turns the bytes of event banks and phrase records into objects. Reading goes top down, from bank
 * to events to templates to parts, each reader getting a view that starts at its own structure,
 * because offsets in the file count from there. Every access is checked, and any exception ends
 * the whole read and becomes a fault text, so callers get a complete object or none. Phrase
 * records also carry state that changes in play: which recordings were used lately and which ones
 * the current seed offers.
 */
#include "snd/speech/bank.h"

#include "system/byte_order.h"

#include <algorithm>
#include <stdexcept>

namespace
{

// Reads numbers at offsets from one place of a file, and throws when they lie outside.
class Bytes
{
public:
    explicit Bytes(std::span<const std::byte> data) : m_data(data) {}

    // An offset equal to the size is allowed and gives an empty view.
    Bytes from(std::size_t offset) const
    {
        check(offset, 0);
        return Bytes(m_data.subspan(offset));
    }
    int u8(std::size_t offset) const
    {
        check(offset, 1);
        return int(m_data[offset]);
    }
    int u16(std::size_t offset) const { return read<std::uint16_t>(offset); }
    std::uint32_t u32(std::size_t offset) const { return read<std::uint32_t>(offset); }
    int bigU16(std::size_t offset) const { return u8(offset) << 8 | u8(offset + 1); }

private:
    template<class T>
    T read(std::size_t offset) const
    {
        check(offset, sizeof(T));
        return BYTES_readLittle<T>(&m_data[offset]);
    }
    void check(std::size_t offset, std::size_t size) const
    {
        // Compares with what is left instead of adding offset and size, since the sum could wrap
        // around.
        if (offset > m_data.size() || size > m_data.size() - offset)
            throw std::out_of_range("it is cut off");
    }

    std::span<const std::byte> m_data;
};

// Calls read(bytes) and turns what it throws into `fault`.
template<class Read>
auto readChecked(std::span<const std::byte> file, std::string& fault, Read read)
{
    // Stays empty if read throws; on success `fault` keeps whatever it held before.
    std::optional<decltype(read(Bytes(file)))> result;
    try
    {
        result = read(Bytes(file));
    }
    catch (const std::exception& error)
    {
        fault = error.what();
    }
    return result;
}

// Rounds up to a multiple of 4: 17 becomes 20, and 20 stays.
constexpr std::size_t aligned(std::size_t offset)
{
    return (offset + 3) / 4 * 4;
}

SpchPart readPart(Bytes part)
{
    SpchPart result{.phrase = part.u16(0), .argument = part.u8(2), .selection = SpchSelection(part.u8(3))};
    // The cast accepts any byte, so the range is tested before anything relies on the selection.
    if (result.selection > SpchSelection::available)
        throw std::runtime_error("a part has an unknown selection");
    for (int i = 0; i < part.u8(4); ++i)
    {
        const Bytes entry = part.from(kSpchPartHead + std::size_t(i) * kSpchConditionSize);
        result.conditions.push_back({entry.u32(0), std::uint8_t(entry.u8(4)), std::uint8_t(entry.u8(5))});
    }
    return result;
}

SpchTemplate readTemplate(Bytes bytes)
{
    // The parts byte holds four times their number.
    const int weight = bytes.u8(0), parts = bytes.u8(4) / 4;
    if (parts > kSpchMostParts)
        throw std::runtime_error("a template has more than 12 parts");
    // The top three bits shift by two places each: 67 has 2 there and 3 below, so the weight is 3
    // << 4 = 48. The largest is 31 << 14 = 507904, so even 255 templates sum up within an int.
    SpchTemplate result{.weight = (weight & 31) << 2 * (weight >> 5),
                        .chance = bytes.u8(1),
                        .flagMask = std::uint8_t(bytes.u8(2)),
                        .flagValue = std::uint8_t(bytes.u8(3)),
                        .linkWords = bytes.u8(5)};
    for (int i = 0; i < parts; ++i)
        result.parts.push_back(
            readPart(bytes.from(std::size_t(bytes.u16(kSpchTemplateHead + 2 * std::size_t(i))) * 4)));
    return result;
}

SpchEvent readEvent(Bytes bytes)
{
    SpchEvent event{.number = bytes.u16(0),
                    .lifetime = bytes.u16(2),
                    .priority = bytes.u16(4),
                    .mostInARow = bytes.u8(8),
                    .chance = bytes.u8(9),
                    .flags = std::uint8_t(bytes.u8(10))};
    // The lists follow each other without gaps, so `at` runs through all the loops and their order
    // is that of the file. With 2 templates, 1 argument and 1 condition, the follow-ups start at
    // 12 + 4 + 3 + 3 = 22.
    std::size_t at = kSpchEventHead;
    for (int i = 0; i < bytes.u8(6); ++i, at += 2)
        event.templates.push_back(readTemplate(bytes.from(std::size_t(bytes.u16(at)) * 4)));
    for (int i = 0; i < (bytes.u8(7) & 15); ++i, at += 3)
        event.arguments.push_back({bytes.u8(at), bytes.u8(at + 1)});
    // The mask keeps the bit number within 0..31, so that it can be used as a shift.
    for (int i = 0; i < bytes.u8(7) >> 4; ++i, at += 3)
        event.conditions.push_back({bytes.u8(at), bytes.u8(at + 1), bytes.u8(at + 2) & 31});
    // The count byte exists only with this flag; without it, the read would run into other data.
    if (event.has(SpchEventFlag::hasFollowUps))
        for (int i = 0, count = bytes.u8(at++); i < count; ++i, at += 2)
            event.followUps.push_back(bytes.u16(at));
    return event;
}

SpchBank readBank(Bytes bytes)
{
    if (bytes.u8(0) != kSpchVersion[0] || bytes.u8(1) != kSpchVersion[1])
        throw std::runtime_error("it is no speech bank of version 3.15");
    SpchBank bank{.first = std::uint8_t(bytes.u8(8)),
                  .second = std::uint8_t(bytes.u8(9)),
                  .longestLine = bytes.u16(20),
                  .lowestPriority = bytes.u16(22)};
    for (int i = 0; i < bytes.u16(16); ++i)
        bank.events.push_back(
            readEvent(bytes.from(std::size_t(bytes.u16(kSpchBankHead + 2 * std::size_t(i))) * 4)));
    // 255 equals no condition value, as those end at 31, so a condition that reads a history byte
    // fails until a line has written it.
    bank.history.assign(std::size_t(bytes.u16(18)), 255);
    // SpchBank::find searches by halves and needs this order.
    std::ranges::sort(bank.events, {}, &SpchEvent::number);
    return bank;
}

SpchPhrase readPhrase(Bytes bytes)
{
    // The top bit of this byte is no part of the count; it tells whether partition data follows.
    const int conditions = bytes.u8(4) & 127, count = bytes.u8(5);
    const std::uint32_t unit = std::uint32_t(bytes.u8(7) + 1) * kSpchUnit;
    SpchPhrase phrase{.id = bytes.u16(0),
                      .subId = bytes.u16(2),
                      .ringSize = std::size_t(bytes.u8(6)),
                      .size = std::uint32_t(bytes.u16(8)) * unit};
    std::size_t at = kSpchPhraseHead;
    // Each start stands before its variant's condition bytes, the first one in the header. The
    // loop therefore carries it over and reads one more after the last variant, which goes unused.
    int start = bytes.bigU16(12);
    for (int i = 0; i < count; ++i)
    {
        SpchVariant& variant = phrase.variants.emplace_back();
        for (int j = 0; j < conditions; ++j)
            if (variant.values.emplace_back(bytes.u8(at++)) > 31)
                throw std::runtime_error("a condition byte is above 31");
        variant.start = std::uint32_t(start) * unit;
        if (i > 0)
        {
            const SpchVariant& before = phrase.variants[std::size_t(i) - 1];
            // Numbers recordings by changes of the start: starts 0, 0, 3, 5 give recordings 0, 0,
            // 1, 2.
            variant.recording = before.recording + (before.start != variant.start);
        }
        start = bytes.bigU16(at);
        at += 2;
    }
    // Goes backwards, so that variants with the same start share an end. Starts 0, 0, 3, 5 with a
    // size of 9 give the ends 3, 3, 5, 9, all times the unit.
    std::uint32_t end = phrase.size;
    for (std::size_t i = phrase.variants.size(); i-- > 0;)
    {
        SpchVariant& variant = phrase.variants[i];
        if (i + 1 < phrase.variants.size() && phrase.variants[i + 1].start != variant.start)
            end = phrase.variants[i + 1].start;
        // Keeps end - start from wrapping, which the length sum in SpchLineBuilder::agrees depends
        // on.
        if (variant.start > end)
            throw std::runtime_error("a variant ends before it starts");
        variant.end = end;
    }
    // Skips the table of allowed values for each condition byte.
    at = aligned(at) + 4 * std::size_t(conditions);
    if (bytes.u8(4) & 128)
    {
        phrase.partitions = bytes.u8(at);
        // 0 already means an unpartitioned record, and mark divides by this number.
        if (phrase.partitions == 0)
            throw std::runtime_error("it has no partitions");
        // The stored partition bits are skipped; mark works them out from the seed.
        at += 1 + std::size_t(count + 7) / 8;
    }
    // The stored ring is skipped too: `recent` starts empty and takes only its size from the file.
    at += 1 + phrase.ringSize;
    for (int row = 0; row < bytes.u16(10); ++row, at += std::size_t(count + 7) / 8)
    {
        std::vector<bool>& available = phrase.available.emplace_back();
        // The lowest bit comes first: variant 10 is bit 2 of the row's second byte.
        for (int i = 0; i < count; ++i)
            available.push_back(bytes.u8(at + std::size_t(i) / 8) >> i % 8 & 1);
    }
    bytes.from(at); // the ring must be there, too
    return phrase;
}

} // namespace

std::optional<SpchBank> SpchBank::read(std::span<const std::byte> file, std::string& fault)
{
    return readChecked(file, fault, readBank);
}

const SpchEvent* SpchBank::find(int number) const
{
    const auto found = std::ranges::lower_bound(events, number, {}, &SpchEvent::number);
    return found != events.end() && found->number == number ? &*found : nullptr;
}

std::optional<SpchPhrase> SpchPhrase::read(std::span<const std::byte> record, std::string& fault)
{
    return readChecked(record, fault, readPhrase);
}

// Keeps each recording in `recent` once, the latest last. With a ring of 2 and {4, 7}, using 4
// gives {7, 4}, then using 9 gives {4, 9}. With a ring of 0 the new entry is dropped at once.
void SpchPhrase::use(int variant)
{
    const int recording = variants[variant].recording;
    std::erase(recent, recording);
    recent.push_back(recording);
    if (recent.size() > ringSize)
        recent.erase(recent.begin());
    if (partitions > 0) // each marked recording is offered once
        for (SpchVariant& other : variants)
            if (other.recording == recording)
                other.marked = false;
}

// Cuts the variants into runs of nearly equal length and marks one of them, which also undoes the
// unmarking by use. With 10 variants, 3 partitions and the seed 7, part is 1 and variants 3 to 5
// are marked. With more partitions than variants, some runs are empty.
void SpchPhrase::mark(std::uint32_t seed)
{
    if (partitions == 0)
        return;
    const std::size_t count = variants.size(), part = seed % std::uint32_t(partitions);
    for (std::size_t i = 0; i < count; ++i)
        variants[i].marked =
            i >= count * part / std::size_t(partitions) && i < count * (part + 1) / std::size_t(partitions);
}
