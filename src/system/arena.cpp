#include "system/arena.h"

#include "system/memory_tags.h"
#include "system/ref.h"

#include <sanitizer/asan_interface.h>
#include <sanitizer/lsan_interface.h>

// In the address sanitizer's build, all memory outside allocated blocks is poisoned, even the blocks'
// headers, so that every stray access is reported. Only functions marked with this macro may access headers.
#define READS_HEADERS __attribute__((no_sanitize_address))

static constexpr std::uint16_t kLive = 0x4D42, kHole = 0x4D48, kResting = 0x4D52, kEnd = 0x4D45;
static constexpr std::uint32_t kTrailer = 0x444E4542; // "BEND"

static constexpr std::uint32_t kUnit = 16; // headers and blocks lie at multiples of this
static constexpr std::uint32_t kHeader = sizeof(MemBlockHeader);
static constexpr std::uint32_t kOverhead = sizeof(std::uint32_t) + kHeader + sizeof kTrailer;
static constexpr std::uint32_t kShortest = 32; // shortest distance between two headers

// Blocks are referred to by the offset of their header.
static MemBlockHeader& header(std::uint32_t block)
{
    return *reinterpret_cast<MemBlockHeader*>(MEM_region + block);
}
static std::uint32_t& tagOf(std::uint32_t block)
{
    return reinterpret_cast<std::uint32_t*>(MEM_region + block)[-1];
}
// Lists of free blocks are linked through the header and the tag, not through the caller's bytes, so that an
// owner who still writes to a freed block can't break them. A resting block keeps its tag.
static std::uint32_t& nextFree(std::uint32_t block)
{
    return header(block).size;
}
static std::uint32_t& previousFree(std::uint32_t hole)
{
    return tagOf(hole);
}

READS_HEADERS static std::uint32_t lengthOf(std::uint32_t block)
{
    return header(block).next - block;
}

// A word that detects writes past a block's end. It follows the caller's bytes directly, except in blocks of
// more than 1024 bytes: there it lies beside the next header, which is in the cache already, and smaller
// overruns stay harmless and undetected.
struct __attribute__((packed)) MemTrailer
{
    std::uint32_t word;
};
READS_HEADERS static MemTrailer& trailerOf(std::uint32_t block)
{
    const std::uint32_t size = header(block).size;
    const std::uint32_t end = size <= 1024 ? size : lengthOf(block) - kOverhead;
    return *reinterpret_cast<MemTrailer*>(MEM_region + block + kHeader + end);
}

static std::uint64_t roundUp(std::uint64_t value, std::uint64_t step)
{
    return (value + step - 1) & ~(step - 1);
}

// Sorts blocks into classes by their length, minus the shortest length: one class for every 16 bytes up to
// 256 bytes, then eight classes for each doubling. The class limits are chosen so that a block for 4096 bytes
// is the shortest of its class.
static std::uint32_t classOf(std::uint64_t length)
{
    const std::uint64_t units = (length - kShortest) / kUnit;
    const int doublings = std::bit_width(units | 8) - 4;
    return std::uint32_t(doublings) * 8 + std::uint32_t(units >> doublings);
}
// Returns the first class in which every block has at least this length.
static std::uint32_t classFrom(std::uint64_t length)
{
    return length == kShortest ? 0 : classOf(length - kUnit) + 1;
}
static std::uint64_t shortestOf(std::uint32_t lengthClass)
{
    const std::uint32_t doublings = std::max(lengthClass / 8, 1u) - 1;
    return kShortest + (std::uint64_t(lengthClass - doublings * 8) << doublings) * kUnit;
}

void MemLock::wait() const
{
    for (int tries = 0; m_held.load(std::memory_order_relaxed); tries++)
        // The thread that holds the lock was probably interrupted, or is walking through a whole arena.
        if (tries > 200)
            std::this_thread::sleep_for(std::chrono::microseconds(20));
}

struct MemArena::Need
{
    std::uint64_t length; // from header to header
    std::uint64_t alignment, offset;
    bool top;
};

// Tells the address and leak sanitizers about new memory.
void MemArena::addRoom(std::uint64_t begin, std::uint64_t end) const
{
    ASAN_POISON_MEMORY_REGION(MEM_region + begin, end - begin);
#ifdef __SANITIZE_ADDRESS__
    // The leak checker also follows pointers that lie in the main arena, which contains all other arenas.
    if ((m_mark & kMemArena) == 0)
        __lsan_register_root_region(MEM_region + begin, end - begin);
#endif
}

READS_HEADERS bool MemArena::open(int number, std::uint32_t name, std::uint64_t begin, std::uint64_t end,
                                  std::uint64_t limit, MemArenaOptions options)
{
    const std::lock_guard guard(m_lock);
    const std::uint64_t first = roundUp(begin + sizeof(std::uint32_t), kUnit);
    if (m_open || end < first + kShortest + kHeader)
        return false;
    m_open = true;
    m_mark = std::uint16_t(number | ((m_mark & ~kMemArena) + kMemArena + 1));
    m_name = name;
    m_begin = begin;
    m_growth = end - begin;
    m_limit = limit;
    m_alignment = std::max<std::size_t>(options.alignment, kUnit);
    m_secondAlignment = options.secondAlignment;
    m_first = m_border = std::uint32_t(first);
    m_end = std::uint32_t((end - kHeader) & ~std::uint64_t(kUnit - 1));
    m_holes = {};
    addRoom(begin, end);
    header(m_first) = {kHole, m_mark, 0, 0, m_end};
    header(m_end) = {kEnd, m_mark, 0, m_first, m_end};
    m_middle = m_first;
    return true;
}

void MemArena::close()
{
    const std::lock_guard guard(m_lock);
    if (!m_open)
        return;
    m_open = false;
    m_resting = {};
    m_restingBytes = m_restingBlocks = 0;
    ASAN_UNPOISON_MEMORY_REGION(MEM_region + m_begin, m_limit - m_begin);
}

bool MemArena::isOpen()
{
    const std::lock_guard guard(m_lock);
    return m_open;
}

READS_HEADERS std::uint32_t MemArena::take(const MemRequest& request)
{
    const std::uint64_t length = std::max<std::uint64_t>(roundUp(request.size + kOverhead, kUnit), kShortest);
    const std::uint32_t c = classFrom(length);
    const bool top = request.flags & kMemTop;
    const bool plain = c < kRestingClasses && request.alignment <= kUnit &&
                       !(request.flags & (kMemSecondAlignment | kMemLargest));

    const std::lock_guard guard(m_lock);
    std::uint32_t block = plain && m_alignment == kUnit ? m_resting[top][c] : 0;
    if (block)
    {
        m_resting[top][c] = nextFree(block);
        m_restingBytes -= lengthOf(block);
        m_restingBlocks--;
    }
    else
        block = place(request, length);
    if (!block)
        return 0;

    MemBlockHeader& taken = header(block);
    taken.magic = kLive;
    taken.mark = m_mark;
    taken.size = std::uint32_t(request.size);
    tagOf(block) = request.tag;
    trailerOf(block).word = kTrailer;
    ASAN_UNPOISON_MEMORY_REGION(MEM_region + block + kHeader, request.size);
    return block + kHeader;
}

READS_HEADERS std::optional<MemFault> MemArena::give(std::uint32_t address)
{
    const std::uint32_t block = address - kHeader;
    const std::lock_guard guard(m_lock);
    MemBlockHeader& given = header(block);
    if (!m_open || !holds(block) || given.mark != m_mark)
        return MemFault{"is no allocated block", address};
    if (given.magic == kResting)
        return MemFault{"was freed already", address, tagOf(block)};
    if (given.magic == kHole)
        return MemFault{"was freed already", address};
    const std::uint32_t size = given.size, length = given.next - block;
    if (given.magic != kLive || given.next <= block || given.next > m_end ||
        size + std::uint64_t(kOverhead) > length)
        return MemFault{"is no allocated block", address};
    // The memory after the block may be damaged too, so the block is never used again.
    if (trailerOf(block).word != kTrailer)
        return MemFault{"was written past its end", address, tagOf(block)};

    ASAN_POISON_MEMORY_REGION(MEM_region + address, size);
    const std::uint32_t c = classOf(length);
    if (c >= kRestingClasses)
    {
        release(block);
        return {};
    }
    std::uint32_t& resting = m_resting[block >= m_border][c];
    given.magic = kResting;
    nextFree(block) = resting;
    resting = block;
    m_restingBytes += length;
    if (++m_restingBlocks > kMostResting || m_restingBytes > m_growth / 32)
        settle();
    return {};
}

READS_HEADERS int MemArena::numberOf(std::uint32_t address)
{
    return header(address - kHeader).mark & kMemArena;
}

READS_HEADERS std::size_t MemArena::sizeOf(std::uint32_t address)
{
    const MemBlockHeader& asked = header(address - kHeader);
    return asked.magic == kLive ? asked.size : 0;
}

// Finds room for a block and takes it out of the free memory. The caller fills in the header and trailer.
std::uint32_t MemArena::place(const MemRequest& request, std::uint64_t length)
{
    if (!m_open)
        return 0;
    Need need{length, std::max(request.alignment, m_alignment), request.offset,
              (request.flags & kMemTop) != 0};
    if (request.flags & kMemSecondAlignment)
        need.alignment = std::max(need.alignment, m_secondAlignment);
    // A small block gets the full length of its class, so that it can be reused for any request of that
    // class. For a large one, the resting blocks are released first, since they may separate free memory.
    const std::uint32_t c = classFrom(length);
    if (c < kRestingClasses)
        need.length = shortestOf(c);
    else
        settle();

    Place found;
    if (request.flags & kMemLargest)
    {
        settle();
        found = fit(largestHole(), need);
    }
    if (!found.hole)
        found = find(need.top, need);
    if (!found.hole && settle())
        found = find(need.top, need);
    if (!found.hole)
        found = find(!need.top, need);
    if (!found.hole)
    {
        need.length = length;
        found = findAny(need);
    }
    if (!found.hole && grow(length + need.alignment + kUnit))
        found = find(need.top, need);
    if (found.hole)
        cut(found, need);
    return found.block;
}

// Looks only where it takes no search: in the first free blocks that are certainly long enough, and in the
// middle.
READS_HEADERS MemArena::Place MemArena::find(bool top, const Need& need) const
{
    const std::uint64_t surely = need.alignment > kUnit ? need.length + need.alignment + kUnit : need.length;
    const Holes& holes = m_holes[top];
    const std::uint32_t c = classOf(surely);
    // This class also contains shorter ones, so only the first few are tried.
    std::uint32_t hole = holes.first[c];
    for (int tries = 0; hole && tries < 16; tries++, hole = nextFree(hole))
        if (lengthOf(hole) >= surely)
            return fit(hole, need);
    if (const std::uint32_t longer = holes.filledFrom(c + 1); longer < Holes::kClasses)
        return fit(holes.first[longer], need);
    return fit(m_middle, need);
}

// Tries every free block that may be long enough.
READS_HEADERS MemArena::Place MemArena::findAny(const Need& need) const
{
    if (const Place place = fit(m_middle, need); place.hole)
        return place;
    for (const Holes& holes : m_holes)
        for (std::uint32_t c = classOf(need.length); (c = holes.filledFrom(c)) < Holes::kClasses; c++)
            for (std::uint32_t hole = holes.first[c]; hole; hole = nextFree(hole))
                if (const Place place = fit(hole, need); place.hole)
                    return place;
    return {};
}

// Returns where in the free block the new one would lie: as low or as high as possible. The gap that remains
// below it must be empty or long enough to be a free block itself.
READS_HEADERS MemArena::Place MemArena::fit(std::uint32_t hole, const Need& need) const
{
    if (!hole)
        return {};
    const std::int64_t begin = hole, end = header(hole).next;
    const auto alignment = std::int64_t(need.alignment), length = std::int64_t(need.length);
    const auto shift = std::int64_t(kHeader + need.offset);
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

// Takes the place out of the free block. What remains on either side of it stays free.
READS_HEADERS void MemArena::cut(Place place, const Need& need)
{
    const auto [hole, block] = place;
    const std::uint32_t end = header(hole).next;
    std::uint32_t next = block + std::uint32_t(need.length);
    if (end - next < kShortest)
        next = end;

    const bool fromMiddle = hole == m_middle;
    removeHole(hole);
    if (fromMiddle)
        m_border = need.top ? block : next;
    header(block).previous = hole == block ? header(hole).previous : hole;
    header(block).next = next;
    header(end).previous = block;
    if (next != end)
    {
        header(next) = {kHole, m_mark, 0, block, end};
        header(end).previous = next;
        addHole(next);
    }
    if (hole != block)
    {
        header(hole).next = block;
        addHole(hole);
    }
}

READS_HEADERS static void join(std::uint32_t lower, std::uint32_t upper)
{
    const std::uint32_t next = header(upper).next;
    header(lower).next = next;
    header(next).previous = lower;
}

// Frees the block and joins it with free neighbours.
READS_HEADERS void MemArena::release(std::uint32_t block)
{
    const std::uint32_t previous = header(block).previous, next = header(block).next;
    header(block).magic = kHole;
    if (header(next).magic == kHole)
    {
        removeHole(next);
        join(block, next);
    }
    if (previous && header(previous).magic == kHole)
    {
        removeHole(previous);
        join(previous, block);
        block = previous;
    }
    addHole(block);
}

// Releases all resting blocks. Returns false if there were none.
READS_HEADERS bool MemArena::settle()
{
    if (m_restingBlocks == 0)
        return false;
    m_restingBytes = m_restingBlocks = 0;
    for (auto& side : m_resting)
        for (std::uint32_t& first : side)
        {
            std::uint32_t block = std::exchange(first, 0);
            while (block)
            {
                const std::uint32_t next = nextFree(block);
                release(block);
                block = next;
            }
        }
    return true;
}

// Enlarges the arena at its end. All existing blocks then belong to the bottom side.
READS_HEADERS bool MemArena::grow(std::uint64_t length)
{
    const std::uint64_t end =
        std::min(m_end + std::max(length, m_growth), m_limit - kHeader) & ~std::uint64_t(kUnit - 1);
    if (end < m_end + length)
        return false;
    settle();
    const std::uint32_t old = m_end, middle = m_middle;
    const Holes top = m_holes[1];
    m_holes[1] = {};
    m_middle = 0;
    m_border = old;
    m_end = std::uint32_t(end);
    addRoom(old, end + kHeader);
    header(m_end) = {kEnd, m_mark, 0, old, m_end};
    header(old).next = m_end;
    if (middle)
        addHole(middle);
    for (std::uint32_t hole : top.first)
        while (hole)
        {
            const std::uint32_t next = nextFree(hole);
            addHole(hole);
            hole = next;
        }
    release(old);
    return true;
}

std::uint32_t MemArena::Holes::filledFrom(std::uint32_t lengthClass) const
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

READS_HEADERS void MemArena::addHole(std::uint32_t block)
{
    header(block).magic = kHole;
    const std::uint32_t end = header(block).next;
    if (block <= m_border && m_border <= end)
    {
        m_middle = block;
        return;
    }
    Holes& holes = m_holes[block >= m_border];
    const std::uint32_t c = classOf(end - block), next = holes.first[c];
    previousFree(block) = 0;
    nextFree(block) = next;
    if (next)
        previousFree(next) = block;
    holes.first[c] = block;
    holes.filled[c / 64] |= std::uint64_t(1) << c % 64;
}

READS_HEADERS void MemArena::removeHole(std::uint32_t block)
{
    if (block == m_middle)
    {
        m_middle = 0;
        return;
    }
    const std::uint32_t previous = previousFree(block), next = nextFree(block);
    if (next)
        previousFree(next) = previous;
    if (previous)
    {
        nextFree(previous) = next;
        return;
    }
    Holes& holes = m_holes[block >= m_border];
    const std::uint32_t c = classOf(lengthOf(block));
    holes.first[c] = next;
    if (!next)
        holes.filled[c / 64] &= ~(std::uint64_t(1) << c % 64);
}

// Returns the largest size that MEM_alloc can serve from this free block.
READS_HEADERS std::size_t MemArena::roomIn(std::uint32_t hole) const
{
    const Place place = fit(hole, {kShortest, m_alignment, 0, false});
    return place.hole ? header(hole).next - place.block - kOverhead : 0;
}

READS_HEADERS std::uint32_t MemArena::largestHole() const
{
    std::uint32_t largest = m_middle;
    std::size_t room = roomIn(m_middle);
    for (const Holes& holes : m_holes)
        // Blocks of lower classes are shorter than the one that was found.
        for (std::uint32_t c = Holes::kClasses;
             c-- > 0 && c >= classOf(std::max<std::uint64_t>(room + kOverhead, kShortest));)
            for (std::uint32_t hole = holes.first[c]; hole; hole = nextFree(hole))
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
    settle();
    return m_open ? roomIn(largestHole()) : 0;
}

READS_HEADERS std::size_t MemArena::totalFree()
{
    const std::lock_guard guard(m_lock);
    std::size_t total = 0;
    for (std::uint32_t block = m_first; m_open && block != m_end; block = header(block).next)
        if (header(block).magic != kLive)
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

// Returns whether a header can lie at this offset.
bool MemArena::holds(std::uint32_t block) const
{
    return m_first <= block && block < m_end && block % kUnit == 0;
}

READS_HEADERS bool MemArena::isListed(std::uint32_t hole) const
{
    if (hole == m_middle)
        return true;
    const std::uint32_t previous = previousFree(hole), next = nextFree(hole);
    if (next && !(holds(next) && header(next).magic == kHole && previousFree(next) == hole))
        return false;
    if (previous)
        return holds(previous) && header(previous).magic == kHole && nextFree(previous) == hole;
    return m_holes[hole >= m_border].first[classOf(lengthOf(hole))] == hole;
}

READS_HEADERS static MemFault faultAt(const char* what, std::uint32_t block)
{
    return {what, block + kHeader,
            header(block).magic == kHole ? MEMTAG_number("free memory") : tagOf(block)};
}

READS_HEADERS std::optional<MemFault> MemArena::check()
{
    const std::lock_guard guard(m_lock);
    if (!m_open)
        return {};
    std::uint32_t before = 0, block = m_first;
    while (true)
    {
        const auto [magic, mark, size, previous, next] = header(block);
        const bool last = block == m_end;
        const bool sound = previous == before && mark == m_mark &&
                           (last ? magic == kEnd
                                 : next > block && (next == m_end || holds(next)) &&
                                       (magic == kResting || (magic == kHole && isListed(block)) ||
                                        (magic == kLive && size + std::uint64_t(kOverhead) <= next - block)));
        if (!sound)
            return faultAt("is followed by a damaged header", before ? before : block);
        if (magic == kLive && trailerOf(block).word != kTrailer)
            return faultAt("was written past its end", block);
        if (last)
            return {};
        before = block;
        block = next;
    }
}
