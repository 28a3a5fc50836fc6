#include "system/arena.h"

#include "system/ref.h"

#include <sanitizer/asan_interface.h>

// Whatever is not allocated is poisoned, headers too, so that the address sanitizer reports each stray
// access. Only the functions marked with this may read and write there. Without the sanitizer it means
// nothing.
#define READS_HEADERS __attribute__((no_sanitize_address))

static constexpr std::uint16_t kLive = 0x4D42, kFree = 0x4D46, kEnd = 0x4D45;
static constexpr std::uint32_t kTrailer = 0x444E4542; // "BEND"

// What can be wrong with a block.
static constexpr char kNoBlock[] = "is no allocated block", kFreed[] = "was freed already",
                      kOverrun[] = "was written past its end", kStray[] = "has a damaged header behind it",
                      kWrittenFree[] = "was written after it had been freed";

static constexpr std::uint32_t kUnit = 16; // headers and blocks lie at its multiples
static constexpr std::uint32_t kHeader = sizeof(MemBlockHeader);
static constexpr std::uint32_t kOverhead = sizeof(std::uint32_t) + kHeader + sizeof kTrailer;
static constexpr std::uint32_t kShortest = 32;
static constexpr std::uint64_t kGrowth = std::uint64_t(512) << 20;

// In a free block, where the caller's bytes were.
struct HoleLinks
{
    std::uint32_t previous, next;
};

// A block is known by its header's offset.
static MemBlockHeader& header(std::uint32_t block)
{
    return *reinterpret_cast<MemBlockHeader*>(MEM_region + block);
}
static std::uint32_t& tagOf(std::uint32_t block)
{
    return reinterpret_cast<std::uint32_t*>(MEM_region + block)[-1];
}
static HoleLinks& links(std::uint32_t hole)
{
    return *reinterpret_cast<HoleLinks*>(MEM_region + hole + kHeader);
}
// Right behind the caller's bytes, wherever they end.
struct __attribute__((packed)) Trailer
{
    std::uint32_t word;
};
static Trailer& trailerOf(std::uint32_t block, std::uint32_t size)
{
    return *reinterpret_cast<Trailer*>(MEM_region + block + kHeader + size);
}

READS_HEADERS MemBlockHeader MemArena::headerOf(std::uint32_t block)
{
    return header(block - kHeader);
}

READS_HEADERS static std::uint32_t lengthOf(std::uint32_t block)
{
    return header(block).next - block;
}

// The first 64 classes hold one length each, every later 32 double it.
static std::uint32_t classOf(std::uint64_t length)
{
    const auto units = std::uint32_t(length / kUnit);
    if (units < 32)
        return units;
    const std::uint32_t shift = std::uint32_t(std::bit_width(units)) - 6;
    return shift * 32 + (units >> shift);
}

static std::uint64_t roundUp(std::uint64_t value)
{
    return (value + kUnit - 1) & ~std::uint64_t(kUnit - 1);
}

struct MemArena::Need
{
    std::uint64_t length; // from header to header
    std::uint64_t alignment, offset;
    bool top;
};

READS_HEADERS bool MemArena::open(int number, std::uint32_t name, std::uint64_t begin, std::uint64_t end,
                                  std::uint64_t limit, MemArenaOptions options)
{
    const std::lock_guard guard(m_lock);
    const std::uint64_t first = roundUp(begin + sizeof(std::uint32_t));
    if (m_open || end < first + kShortest + kHeader)
        return false;
    m_open = true;
    m_number = std::uint16_t(number);
    m_name = name;
    m_begin = begin;
    m_limit = limit;
    m_options = options;
    m_first = m_border = std::uint32_t(first);
    m_end = std::uint32_t((end - kHeader) & ~std::uint64_t(kUnit - 1));
    m_middle = 0;
    m_holes = {};
    ASAN_POISON_MEMORY_REGION(MEM_region + begin, end - begin);
    header(m_first) = {kFree, m_number, 0, 0, m_end};
    header(m_end) = {kEnd, m_number, 0, m_first, m_end};
    addFree(m_first);
    return true;
}

void MemArena::close()
{
    const std::lock_guard guard(m_lock);
    if (!m_open)
        return;
    ASAN_UNPOISON_MEMORY_REGION(MEM_region + m_begin, m_limit - m_begin);
    m_open = false;
}

bool MemArena::isOpen()
{
    const std::lock_guard guard(m_lock);
    return m_open;
}

// The first class from the given one on that has a hole.
std::uint32_t MemArena::Holes::fullFrom(std::uint32_t lengthClass) const
{
    std::size_t word = lengthClass / 64;
    if (word == filled.size())
        return kClasses;
    std::uint64_t bits = filled[word] & ~std::uint64_t(0) << lengthClass % 64;
    while (!bits)
    {
        if (++word == filled.size())
            return kClasses;
        bits = filled[word];
    }
    return std::uint32_t(word * 64) + std::uint32_t(std::countr_zero(bits));
}

READS_HEADERS void MemArena::addFree(std::uint32_t block)
{
    MemBlockHeader& free = header(block);
    free.magic = kFree;
    if (block <= m_border && m_border <= free.next)
    {
        m_middle = block;
        return;
    }
    Holes& holes = holesAt(block);
    const std::uint32_t c = classOf(free.next - block);
    const std::uint32_t next = holes.first[c];
    links(block) = {0, next};
    if (next)
        links(next).previous = block;
    holes.first[c] = block;
    holes.filled[c / 64] |= std::uint64_t(1) << c % 64;
}

READS_HEADERS void MemArena::removeFree(std::uint32_t block)
{
    if (block == m_middle)
    {
        m_middle = 0;
        return;
    }
    const HoleLinks around = links(block);
    if (around.next)
        links(around.next).previous = around.previous;
    if (around.previous)
    {
        links(around.previous).next = around.next;
        return;
    }
    Holes& holes = holesAt(block);
    const std::uint32_t c = classOf(lengthOf(block));
    holes.first[c] = around.next;
    if (!around.next)
        holes.filled[c / 64] &= ~(std::uint64_t(1) << c % 64);
}

// Where in the hole the block would lie: as far down as it can, or as far up. What is left below it must be
// nothing or long enough for a free block.
READS_HEADERS MemArena::Place MemArena::fit(std::uint32_t hole, const Need& need) const
{
    const std::int64_t begin = hole, end = header(hole).next;
    const std::int64_t alignment = std::int64_t(need.alignment), length = std::int64_t(need.length);
    const std::int64_t shift = std::int64_t(kHeader + need.offset);
    std::int64_t block;
    if (need.top)
    {
        block = end - length;
        block -= (block + shift) & (alignment - 1);
        if (block - begin == kUnit)
            block -= alignment;
    }
    else
    {
        block = begin + (-(begin + shift) & (alignment - 1));
        if (block - begin == kUnit)
            block += alignment;
    }
    return begin <= block && block + length <= end ? Place{hole, std::uint32_t(block)} : Place{};
}

READS_HEADERS MemArena::Place MemArena::find(const Need& need) const
{
    // So long a hole serves wherever its ends lie.
    const std::uint64_t surely = need.alignment > kUnit ? need.length + need.alignment + kUnit : need.length;
    if (surely > m_end - m_first)
        return findSlowly(need);
    const std::uint32_t c = classOf(surely);
    for (const bool top : {need.top, !need.top})
    {
        const Holes& holes = m_holes[top];
        // The class itself also holds shorter ones: its latest is worth a look, it often is the block of this
        // very size that was freed a moment ago.
        if (holes.first[c] && lengthOf(holes.first[c]) >= surely)
            return fit(holes.first[c], need);
        if (const std::uint32_t longer = holes.fullFrom(c + 1); longer < Holes::kClasses)
            return fit(holes.first[longer], need);
        if (top == need.top && m_middle)
            if (const Place place = fit(m_middle, need); place.hole)
                return place;
    }
    return findSlowly(need);
}

// Looks at each hole that may just be long enough; the arena is nearly full.
READS_HEADERS MemArena::Place MemArena::findSlowly(const Need& need) const
{
    for (const bool top : {need.top, !need.top})
        for (std::uint32_t c = classOf(need.length); (c = m_holes[top].fullFrom(c)) < Holes::kClasses; c++)
            for (std::uint32_t hole = m_holes[top].first[c]; hole; hole = links(hole).next)
                if (const Place place = fit(hole, need); place.hole)
                    return place;
    return {};
}

// Makes the place a block of its own; what remains of the hole on either side stays free.
READS_HEADERS void MemArena::cut(Place place, const Need& need)
{
    const auto [hole, block] = place;
    const std::uint32_t end = header(hole).next;
    const bool fromMiddle = hole == m_middle;
    removeFree(hole);

    std::uint32_t next = block + std::uint32_t(need.length);
    if (end - next < kShortest)
        next = end;
    header(block) = {kLive, m_number, 0, hole == block ? header(hole).previous : hole, next};
    if (fromMiddle)
        m_border = need.top ? block : next;
    if (next != end)
    {
        header(next) = {kFree, m_number, 0, block, end};
        addFree(next);
    }
    header(end).previous = next == end ? block : next;
    if (hole != block)
    {
        header(hole).next = block;
        addFree(hole);
    }
}

READS_HEADERS std::uint32_t MemArena::take(const MemRequest& request)
{
    const std::lock_guard guard(m_lock);
    if (!m_open)
        return 0;
    std::size_t alignment = std::max(request.alignment, m_options.alignment);
    if (request.flags & kMemSecondAlignment)
        alignment = std::max(alignment, m_options.secondAlignment);
    const Need need{std::max<std::uint64_t>(roundUp(request.size + kOverhead), kShortest), alignment,
                    request.offset, (request.flags & kMemTop) != 0};

    Place place;
    if (request.flags & kMemLargest)
        if (const std::uint32_t hole = largestHole())
            place = fit(hole, need);
    if (!place.hole)
        place = find(need);
    if (!place.hole && grow(need.length + alignment + kUnit))
        place = find(need);
    if (!place.hole)
        return 0;
    cut(place, need);

    const std::uint32_t block = place.block, size = std::uint32_t(request.size);
    header(block).size = size;
    header(block).flags |= std::uint16_t(request.flags & kMemTop);
    tagOf(block) = request.tag;
    trailerOf(block, size).word = kTrailer;
    ASAN_UNPOISON_MEMORY_REGION(MEM_region + block + kHeader, size);
    return block + kHeader;
}

READS_HEADERS static void join(std::uint32_t lower, std::uint32_t upper)
{
    const std::uint32_t next = header(upper).next;
    header(lower).next = next;
    header(next).previous = lower;
}

// Joins the block with free neighbours.
READS_HEADERS void MemArena::release(std::uint32_t block)
{
    const std::uint32_t previous = header(block).previous, next = header(block).next;
    header(block).magic = kFree;
    if (header(next).magic == kFree)
    {
        removeFree(next);
        join(block, next);
    }
    if (previous && header(previous).magic == kFree)
    {
        removeFree(previous);
        join(previous, block);
        block = previous;
    }
    addFree(block);
}

// Adds room behind the end. The old top side is now far below it and counts as the bottom's.
READS_HEADERS bool MemArena::grow(std::uint64_t length)
{
    const std::uint64_t end =
        std::min((m_end + std::max(length, kGrowth)), m_limit - kHeader) & ~std::uint64_t(kUnit - 1);
    if (end < m_end + length)
        return false;
    const std::uint32_t old = m_end, middle = std::exchange(m_middle, 0);
    const Holes top = std::exchange(m_holes[1], {});
    ASAN_POISON_MEMORY_REGION(MEM_region + old + kHeader, end - old);
    m_border = old;
    m_end = std::uint32_t(end);
    header(m_end) = {kEnd, m_number, 0, old, m_end};
    header(old).next = m_end;
    if (middle)
        addFree(middle);
    for (std::uint32_t hole : top.first)
        while (hole)
        {
            const std::uint32_t next = links(hole).next;
            addFree(hole);
            hole = next;
        }
    release(old);
    return true;
}

// Whether it can be a header in this arena.
bool MemArena::holds(std::uint32_t block) const
{
    return m_first <= block && block < m_end && block % kUnit == 0;
}

READS_HEADERS bool MemArena::isLinked(std::uint32_t block) const
{
    const auto [magic, flags, size, previous, next] = header(block);
    return (flags & kMemArena) == m_number && block < next && (next == m_end || holds(next)) &&
           header(next).previous == block &&
           (previous == 0 ? block == m_first
                          : previous < block && holds(previous) && header(previous).next == block);
}

READS_HEADERS std::optional<MemFault> MemArena::give(std::uint32_t address)
{
    const std::lock_guard guard(m_lock);
    const std::uint32_t block = address - kHeader;
    if (!m_open || !holds(block))
        return MemFault{kNoBlock, address};
    const std::uint32_t size = header(block).size;
    if (header(block).magic == kFree)
        return MemFault{kFreed, address, tagOf(block), size};
    if (header(block).magic != kLive || !isLinked(block))
        return MemFault{kNoBlock, address};

    const bool whole = trailerOf(block, size).word == kTrailer;
    const std::uint32_t tag = tagOf(block);
    ASAN_POISON_MEMORY_REGION(MEM_region + address, size);
    release(block);
    if (!whole)
        return MemFault{kOverrun, address, tag, size};
    return {};
}

// What MEM_alloc can take from the hole.
READS_HEADERS std::size_t MemArena::roomIn(std::uint32_t hole) const
{
    const Need least{kShortest, m_options.alignment, 0, false};
    const Place place = fit(hole, least);
    return place.hole ? header(hole).next - place.block - kOverhead : 0;
}

READS_HEADERS std::uint32_t MemArena::largestHole() const
{
    std::uint32_t largest = m_middle;
    std::size_t room = m_middle ? roomIn(m_middle) : 0;
    for (const Holes& holes : m_holes)
        // No hole of a lower class is as long as the shortest of this one.
        for (std::uint32_t c = Holes::kClasses; c-- > 0 && c >= classOf(room + kOverhead);)
            for (std::uint32_t hole = holes.first[c]; hole; hole = links(hole).next)
                if (const std::size_t found = roomIn(hole); found > room)
                {
                    room = found;
                    largest = hole;
                }
    return largest;
}

std::size_t MemArena::largestFree()
{
    const std::lock_guard guard(m_lock);
    const std::uint32_t hole = m_open ? largestHole() : 0;
    return hole ? roomIn(hole) : 0;
}

READS_HEADERS std::size_t MemArena::totalFree()
{
    const std::lock_guard guard(m_lock);
    std::size_t total = 0;
    for (std::uint32_t block = m_first; m_open && block != m_end; block = header(block).next)
        if (header(block).magic == kFree)
            total += lengthOf(block) - kOverhead;
    return total;
}

READS_HEADERS void MemArena::addUses(std::vector<Use>& uses)
{
    const std::lock_guard guard(m_lock);
    for (std::uint32_t block = m_first; m_open && block != m_end; block = header(block).next)
        if (header(block).magic == kLive)
            uses.push_back({tagOf(block), header(block).size});
}

READS_HEADERS bool MemArena::isHole(std::uint32_t block) const
{
    return holds(block) && header(block).magic == kFree;
}

// The links lie where the last owner's bytes were, and it may still write there.
READS_HEADERS bool MemArena::isListed(std::uint32_t hole) const
{
    if (hole == m_middle)
        return true;
    const auto [previous, next] = links(hole);
    if (next && !(isHole(next) && links(next).previous == hole))
        return false;
    if (previous)
        return isHole(previous) && links(previous).next == hole;
    return m_holes[hole >= m_border].first[classOf(lengthOf(hole))] == hole;
}

READS_HEADERS static MemFault faultOf(const char* what, std::uint32_t block)
{
    return block ? MemFault{what, block + kHeader, tagOf(block), header(block).size} : MemFault{what};
}

READS_HEADERS std::optional<MemFault> MemArena::check()
{
    const std::lock_guard guard(m_lock);
    if (!m_open)
        return {};
    std::uint32_t before = 0;
    for (std::uint32_t block = m_first; block != m_end;)
    {
        const auto [magic, flags, size, previous, next] = header(block);
        const bool live = magic == kLive;
        if ((!live && magic != kFree) || (flags & kMemArena) != m_number || previous != before ||
            next <= block || (next != m_end && !holds(next)) ||
            (live && size + std::uint64_t(kOverhead) > next - block))
            return faultOf(kStray, before);
        if (live && trailerOf(block, size).word != kTrailer)
            return faultOf(kOverrun, block);
        if (!live && !isListed(block))
            return faultOf(kWrittenFree, block);
        before = block;
        block = next;
    }
    if (header(m_end).magic != kEnd || header(m_end).previous != before)
        return faultOf(kStray, before);
    return {};
}
