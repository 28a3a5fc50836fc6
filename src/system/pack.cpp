// The stream behind a packed block's header is a row of steps. A step copies some literal bytes from the
// stream, then repeats bytes that were unpacked before:
//
//     1 byte    bits 5-7 literals, 0..6 (7: a count follows), bit 4 "as far back as the last time",
//               bits 0-3 bytes to repeat, less 3 (15: a count follows)
//     [count]   literals less 7, 7 bits a byte, lowest first, the top bit says that more follow
//     literals
//     2 bytes   how far back, 1..65535, low byte first; left out when bit 4 is set
//     [count]   bytes to repeat, less 18
//
// The block ends with the announced size, behind the literals of the last step or behind its repeat.
#include "system/pack.h"
#include "system/byteorder.h"

static constexpr std::byte kNarrow{0x11}, kWide{0x91}, kMark{0xFB};
static constexpr std::size_t kNarrowHeader = 8, kWideHeader = 10, kNarrowLimit = 1 << 24;

static constexpr std::size_t kManyLiterals = 7;
static constexpr std::size_t kSameDistance = 16;
static constexpr std::size_t kShortest = 3, kManyRepeated = 15;
static constexpr std::size_t kFarthest = 65535;

struct PackHeader
{
    std::size_t size, unpacked, packed;
};

static PackHeader readHeader(std::span<const std::byte> data)
{
    if (data.size() >= kNarrowHeader && data[0] == kNarrow && data[1] == kMark)
        return {kNarrowHeader, BYTES_readBig<std::uint32_t>(&data[1]) & 0xFFFFFF,
                BYTES_readBig<std::uint32_t>(&data[4]) & 0xFFFFFF};
    if (data.size() >= kWideHeader && data[0] == kWide && data[1] == kMark)
        return {kWideHeader, BYTES_readBig<std::uint32_t>(&data[2]), BYTES_readBig<std::uint32_t>(&data[6])};
    return {};
}

std::size_t PACK_unpackedsize(std::span<const std::byte> data)
{
    return readHeader(data).unpacked;
}

std::size_t PACK_packedsize(std::span<const std::byte> data)
{
    return readHeader(data).packed;
}

// Adds the count at `from` to `value`; false when it is cut or beyond any block.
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
        if (literals > std::size_t(fromEnd - from) || literals > std::size_t(end - to))
            return 0;
        to = std::copy_n(from, literals, to);
        from += literals;
        if (to == end)
            break;

        if (!(step & kSameDistance))
        {
            if (fromEnd - from < 2)
                return 0;
            distance = BYTES_readLittle<std::uint16_t>(from);
            from += 2;
        }
        std::size_t repeated = step & kManyRepeated;
        if (repeated == kManyRepeated && !readCount(from, fromEnd, repeated))
            return 0;
        repeated += kShortest;
        if (distance == 0 || distance > std::size_t(to - start) || repeated > std::size_t(end - to))
            return 0;
        for (; repeated; --repeated, ++to)
            *to = *(to - distance);
    }
    return from == fromEnd ? header.unpacked : 0;
}

// Finds earlier places that begin with the same bytes: the newest place for each hash of four bytes, and
// behind each place the one before it.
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
        const std::byte* const here = &m_source[place];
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
    // Places are kept plus 1; 0 is none.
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
    if (source.empty() || source.size() > std::numeric_limits<std::uint32_t>::max())
        return {};
    std::vector<std::byte> packed(kWideHeader);
    PackHistory history(source);
    std::size_t literalsFrom = 0, lastDistance = 0;

    // The bytes that a match saves decide; the last distance costs nothing to name again.
    struct Choice
    {
        PackHistory::Match match;
        std::size_t saved = 0;
    };
    const auto choose = [&](std::size_t place)
    {
        Choice choice;
        if (place >= source.size())
            return choice;
        if (lastDistance)
            if (const std::size_t length = history.lengthAt(place, lastDistance); length >= kShortest)
                choice = {{length, lastDistance}, length - 1};
        if (choice.match.length < PackHistory::kLongEnough)
            if (const auto match = history.longest(place); match.length > choice.saved + 3)
                choice = {match, match.length - 3};
        return choice;
    };

    std::size_t place = 0;
    Choice choice = choose(place);
    while (place < source.size())
    {
        if (!choice.saved)
        {
            choice = choose(++place);
            continue;
        }
        if (choice.match.length < PackHistory::kLongEnough)
            if (const Choice next = choose(place + 1); next.saved > choice.saved)
            {
                ++place;
                choice = next;
                continue;
            }
        writeStep(packed, source.subspan(literalsFrom, place - literalsFrom), choice.match,
                  choice.match.distance == lastDistance);
        lastDistance = choice.match.distance;
        place += choice.match.length;
        literalsFrom = place;
        choice = choose(place);
    }
    if (literalsFrom < source.size())
        writeStep(packed, source.subspan(literalsFrom), {}, false);

    if (packed.size() > std::numeric_limits<std::uint32_t>::max())
        return {};
    if (source.size() < kNarrowLimit && packed.size() < kNarrowLimit)
    {
        packed.erase(packed.begin(), packed.begin() + (kWideHeader - kNarrowHeader));
        BYTES_writeBig<std::uint32_t>(&packed[4], std::uint32_t(packed.size()));
        BYTES_writeBig<std::uint32_t>(&packed[1], std::uint32_t(source.size()));
        packed[0] = kNarrow;
    }
    else
    {
        packed[0] = kWide;
        BYTES_writeBig<std::uint32_t>(&packed[2], std::uint32_t(source.size()));
        BYTES_writeBig<std::uint32_t>(&packed[6], std::uint32_t(packed.size()));
    }
    packed[1] = kMark;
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
