// The stream behind a packed block's header is a row of steps. A step copies some literal bytes from the
// stream, then repeats bytes that were unpacked before:
//
//     1 byte    bits 5-7 literals, 0..6 (7: a count follows), bit 4 "as far back as the last time",
//               bits 0-3 bytes to repeat, less 2 (15: a count follows)
//     [count]   literals less 7, 7 bits a byte, lowest first, the top bit says that more follow
//     literals
//     2 bytes   how far back, 1..65535, low byte first; left out when bit 4 is set
//     [count]   bytes to repeat, less 17
//
// The block ends with the announced size, behind the literals of the last step or behind its repeat. Records
// and pictures repeat at one distance with small changes in between: bit 4 makes that cheap.
#include "system/pack.h"
#include "system/byte_order.h"

static constexpr std::byte kNarrow{0x11}, kWide{0x91}, kMark{0xFB};
static constexpr std::size_t kNarrowLimit = 1 << 24;
// A few bytes can unpack to gigabytes. A block that claims more than the whole game could use is refused.
static constexpr std::size_t kLimit = 1 << 28;

static constexpr std::size_t kManyLiterals = 7;
static constexpr std::size_t kSameDistance = 16;
static constexpr std::size_t kShortest = 2, kManyRepeated = 15;
static constexpr std::size_t kFarthest = 65535;

struct PackHeader
{
    std::size_t size, unpacked, packed;
};

static constexpr std::size_t headerSize(std::size_t width)
{
    return 2 + 2 * width;
}

static PackHeader readHeader(std::span<const std::byte> data)
{
    if (data.size() < 2 || (data[0] != kNarrow && data[0] != kWide) || data[1] != kMark)
        return {};
    const std::size_t width = data[0] == kWide ? 4 : 3;
    if (data.size() < headerSize(width))
        return {};
    const auto number = [&](std::size_t at)
    {
        std::size_t value = 0;
        for (const std::byte byte : data.subspan(at, width))
            value = value << 8 | std::size_t(byte);
        return value;
    };
    const PackHeader header{headerSize(width), number(2), number(2 + width)};
    return header.unpacked < kLimit ? header : PackHeader{};
}

std::size_t PACK_unpackedsize(std::span<const std::byte> data)
{
    return readHeader(data).unpacked;
}

std::size_t PACK_packedsize(std::span<const std::byte> data)
{
    return readHeader(data).packed;
}

// Reads a count from `from` on and adds it to `value`. Returns false if the data ends too early or the count
// is too large for any block.
static bool readCount(const std::byte*& from, const std::byte* end, std::size_t& value)
{
    for (int shift = 0; shift < 35; shift += 7)
    {
        if (from == end)
            return false;
        const auto part = std::size_t(*from++);
        value += (part & 127) << shift;
        if (part < 128)
            return true;
    }
    return false;
}

static void copy8(std::byte* to, const std::byte* from)
{
    std::memcpy(to, from, 8);
}

// Short copies go in whole words, so they may read and write up to this many bytes beyond the end.
static constexpr std::size_t kSpare = 16, kLongRepeat = 128;

static void copyLiterals(std::byte* to, const std::byte* from, std::size_t count)
{
    copy8(to, from);
    for (std::size_t done = 8; done < count; done += 16)
        std::memcpy(to + done, from + done, 16);
}

// For repeats whose distance is below eight bytes: one multiplication spreads the pattern over eight bytes,
// which are then copied as words.
struct ShortPeriod
{
    std::uint64_t spread;
    std::size_t whole;
};
static constexpr std::array<ShortPeriod, 8> kShortPeriods = {{{0, 0},
                                                              {0x0101010101010101, 8},
                                                              {0x0001000100010001, 8},
                                                              {0x0001000001000001, 9},
                                                              {0x0000000100000001, 8},
                                                              {0x0000010000000001, 10},
                                                              {0x0001000000000001, 12},
                                                              {0x0100000000000001, 14}}};

static void repeatShort(std::byte* to, std::size_t distance, std::size_t count)
{
    if (distance >= 8)
        copy8(to, to - distance);
    else
    {
        const std::uint64_t period =
            BYTES_readLittle<std::uint64_t>(to - distance) & ((std::uint64_t(1) << 8 * distance) - 1);
        BYTES_writeLittle<std::uint64_t>(to, period * kShortPeriods[distance].spread);
        distance = kShortPeriods[distance].whole;
    }
    copy8(to + 8, to + 8 - distance);
    for (std::size_t done = 16; done < count; done += 8)
        copy8(to + done, to + done - distance);
}

// Exact, and faster for long repeats: each copy doubles the part that is already there.
static void repeatLong(std::byte* to, std::size_t distance, std::size_t count)
{
    for (; count > distance; distance *= 2)
    {
        std::memcpy(to, to - distance, distance);
        to += distance;
        count -= distance;
    }
    std::memcpy(to, to - distance, count);
}

std::size_t PACK_decode(std::span<const std::byte> packed, std::span<std::byte> room)
{
    const PackHeader header = readHeader(packed);
    if (header.packed < header.size || header.packed > packed.size() || header.unpacked > room.size())
        return 0;
    const std::byte* from = packed.data() + header.size;
    const std::byte* const fromEnd = packed.data() + header.packed;
    std::byte* const start = room.data();
    std::byte* const end = start + header.unpacked;
    std::byte* to = start;
    std::size_t distance = 0;
    while (to != end)
    {
        if (from == fromEnd)
            return 0;
        const auto step = std::size_t(*from++);

        std::size_t literals = step >> 5;
        if (literals == kManyLiterals && !readCount(from, fromEnd, literals))
            return 0;
        const std::size_t most = std::min(std::size_t(fromEnd - from), std::size_t(end - to));
        if (literals + kSpare <= most) [[likely]]
            copyLiterals(to, from, literals);
        else if (literals <= most)
            std::copy_n(from, literals, to);
        else
            return 0;
        to += literals;
        from += literals;
        if (to == end)
            break;

        // This must be computed without a branch, because the processor couldn't predict it.
        const bool same = step & kSameDistance;
        if (fromEnd - from >= 2) [[likely]]
        {
            const std::size_t fresh = BYTES_readLittle<std::uint16_t>(from);
            distance = same ? distance : fresh;
            from += same ? 0 : 2;
        }
        else if (!same)
            return 0;
        if (distance == 0 || distance > std::size_t(to - start))
            return 0;

        std::size_t repeated = step & kManyRepeated;
        if (repeated == kManyRepeated && !readCount(from, fromEnd, repeated))
            return 0;
        repeated += kShortest;
        if (repeated > std::size_t(end - to))
            return 0;
        if (repeated <= kLongRepeat && repeated + kSpare <= std::size_t(end - to)) [[likely]]
            repeatShort(to, distance, repeated);
        else
            repeatLong(to, distance, repeated);
        to += repeated;
    }
    return from == fromEnd ? header.unpacked : 0;
}

// Finds earlier occurrences of the next bytes: the newest position for each hash of four bytes, and for each
// position the previous one with the same hash.
class PackHistory
{
public:
    struct Match
    {
        std::size_t length = 0, distance = 0;
    };

    explicit PackHistory(std::span<const std::byte> source) : m_source(source) {}

    std::size_t lengthAt(std::size_t place, std::size_t distance) const
    {
        const std::byte* const here = m_source.data() + place;
        const std::size_t most = m_source.size() - place;
        std::size_t length = 0;
        for (; length + 8 <= most; length += 8)
        {
            const auto difference = BYTES_readLittle<std::uint64_t>(here + length) ^
                                    BYTES_readLittle<std::uint64_t>(here + length - distance);
            if (difference)
                return length + std::size_t(std::countr_zero(difference)) / 8;
        }
        while (length < most && here[length] == *(here + length - distance))
            ++length;
        return length;
    }

    Match longest(std::size_t place)
    {
        addUpTo(place);
        Match best;
        if (place + 4 > m_source.size())
            return best;
        std::size_t earlier = m_newest[hash(place)];
        for (int tries = kTries; tries && earlier && place - (earlier - 1) <= kFarthest; --tries)
        {
            const std::size_t distance = place - (earlier - 1);
            const std::size_t length = lengthAt(place, distance);
            if (length > best.length)
                best = {length, distance};
            if (length >= kLongEnough)
                break;
            earlier = m_before[(earlier - 1) & kFarthest];
        }
        return best;
    }

    static constexpr std::size_t kLongEnough = 512;

private:
    static constexpr int kTries = 64, kHashBits = 16;

    std::size_t hash(std::size_t place) const
    {
        return BYTES_readLittle<std::uint32_t>(&m_source[place]) * 2654435761u >> (32 - kHashBits);
    }
    void addUpTo(std::size_t place)
    {
        for (; m_added < place && m_added + 4 <= m_source.size(); ++m_added)
        {
            std::uint32_t& newest = m_newest[hash(m_added)];
            m_before[m_added & kFarthest] = newest;
            newest = std::uint32_t(m_added + 1);
        }
    }

    std::span<const std::byte> m_source;
    std::size_t m_added = 0;
    // Positions are stored plus 1; 0 is none.
    std::vector<std::uint32_t> m_newest = std::vector<std::uint32_t>(1 << kHashBits);
    std::vector<std::uint32_t> m_before = std::vector<std::uint32_t>(kFarthest + 1);
};

static void writeCount(std::vector<std::byte>& packed, std::size_t value)
{
    for (; value >= 128; value >>= 7)
        packed.push_back(std::byte(value | 128));
    packed.push_back(std::byte(value));
}

static void writeStep(std::vector<std::byte>& packed, std::span<const std::byte> literals,
                      PackHistory::Match match, bool sameDistance)
{
    const std::size_t repeated = match.length ? match.length - kShortest : 0;
    packed.push_back(std::byte(std::min(literals.size(), kManyLiterals) << 5 |
                               (sameDistance ? kSameDistance : 0) | std::min(repeated, kManyRepeated)));
    if (literals.size() >= kManyLiterals)
        writeCount(packed, literals.size() - kManyLiterals);
    packed.insert(packed.end(), literals.begin(), literals.end());
    if (!match.length)
        return;
    if (!sameDistance)
    {
        packed.push_back(std::byte(match.distance));
        packed.push_back(std::byte(match.distance >> 8));
    }
    if (repeated >= kManyRepeated)
        writeCount(packed, repeated - kManyRepeated);
}

std::vector<std::byte> PACK_encode(std::span<const std::byte> source)
{
    if (source.empty() || source.size() >= kLimit)
        return {};
    std::vector<std::byte> packed(headerSize(4));
    PackHistory history(source);
    std::size_t place = 0, literalsFrom = 0, lastDistance = 0;

    // Compares possible repeats by the bytes that each saves. Using the last distance again costs no bytes
    // for the distance.
    struct Choice
    {
        PackHistory::Match match;
        std::size_t saved = 0;
    };
    const auto choose = [&](std::size_t at)
    {
        Choice choice;
        if (lastDistance)
            if (const std::size_t length = history.lengthAt(at, lastDistance); length >= kShortest)
                choice = {{length, lastDistance}, length - 1};
        if (choice.match.length < PackHistory::kLongEnough)
            if (const PackHistory::Match match = history.longest(at); match.length > choice.saved + 3)
                choice = {match, match.length - 3};
        return choice;
    };

    while (place < source.size())
    {
        Choice choice = choose(place);
        while (choice.saved && choice.match.length < PackHistory::kLongEnough)
        {
            const Choice later = choose(place + 1);
            if (later.saved <= choice.saved)
                break;
            choice = later;
            ++place;
        }
        if (!choice.saved)
        {
            ++place;
            continue;
        }
        writeStep(packed, source.subspan(literalsFrom, place - literalsFrom), choice.match,
                  choice.match.distance == lastDistance);
        lastDistance = choice.match.distance;
        place += choice.match.length;
        literalsFrom = place;
    }
    if (literalsFrom < source.size())
        writeStep(packed, source.subspan(literalsFrom), {}, false);
    if (packed.size() >= kLimit)
        return {};

    const bool wide = std::max(source.size(), packed.size()) >= kNarrowLimit;
    if (!wide)
        packed.erase(packed.begin(), packed.begin() + (headerSize(4) - headerSize(3)));
    packed[0] = wide ? kWide : kNarrow;
    packed[1] = kMark;
    std::size_t at = 2;
    for (const std::size_t size : {source.size(), packed.size()})
        for (int shift = wide ? 24 : 16; shift >= 0; shift -= 8)
            packed[at++] = std::byte(size >> shift);
    return packed;
}

std::size_t PACK_encodeTo(std::span<const std::byte> source, std::span<std::byte> room)
{
    const std::vector<std::byte> packed = PACK_encode(source);
    if (room.empty())
        return packed.size();
    if (packed.size() > room.size())
        return 0;
    std::copy(packed.begin(), packed.end(), room.begin());
    return packed.size();
}
