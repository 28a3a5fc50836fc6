// One arena: a range of the memory region, cut into blocks. Only memory.cpp calls it. Places are offsets from
// the region's start, 0 is none. Every call may come from any thread.
//
//     tag | MemBlockHeader | what the caller gets | "BEND" | room up to the next tag
//
// Blocks from the bottom grow upwards, those from the top (kMemTop) downwards, and the free middle lies
// between them. Holes on either side serve that side first, so that what is made once at the top never
// splits the room below.
#pragma once

#include "system/memory.h"

#include <array>
#include <atomic>
#include <optional>

struct MemBlockHeader
{
    std::uint16_t magic;
    std::uint16_t mark;           // the arena's
    std::uint32_t size;           // asked for
    std::uint32_t previous, next; // the neighbours' headers; the first has 0, the arena's end has itself
};
static_assert(sizeof(MemBlockHeader) == 16);

struct MemRequest
{
    std::size_t size;
    std::size_t alignment, offset; // (block + offset) is a multiple of the alignment; 0 is the arena's own
    std::uint32_t flags;
    std::uint32_t tag;
};

struct MemFault
{
    const char* what; // "was freed already"
    std::uint32_t block;
    std::uint32_t tag = 0; // 0 when nobody knows
};

// Held for some nanoseconds as a rule, so taking it must cost less than a mutex does.
class MemLock
{
public:
    void lock()
    {
        while (m_held.exchange(true, std::memory_order_acquire))
            wait();
    }
    void unlock() { m_held.store(false, std::memory_order_release); }

private:
    void wait() const;

    std::atomic<bool> m_held = false;
};

class MemArena
{
public:
    // The range is [begin, end); when it is full it grows by the same size, up to the limit. False when the
    // arena is open or there is no room for a block.
    bool open(int number, std::uint32_t name, std::uint64_t begin, std::uint64_t end, std::uint64_t limit,
              MemArenaOptions options);
    void close();
    bool isOpen();
    std::uint32_t name() const { return m_name; }

    std::uint32_t take(const MemRequest& request); // 0 when there is no room
    // A block with a fault stays as it is.
    std::optional<MemFault> give(std::uint32_t block);
    // Of what is taken for a block: the arena that it names, and the size asked for, 0 when it is not live.
    static int numberOf(std::uint32_t block);
    static std::size_t sizeOf(std::uint32_t block);

    std::size_t largestFree();
    std::size_t totalFree();
    std::optional<MemFault> check();

    struct Use
    {
        std::uint32_t tag, size;
    };
    void addUses(std::vector<Use>& uses); // of all blocks that are allocated

private:
    // Free blocks by length.
    struct Holes
    {
        static constexpr std::uint32_t kClasses = 256;
        std::array<std::uint64_t, kClasses / 64> filled;
        std::array<std::uint32_t, kClasses> first;
        std::uint32_t filledFrom(std::uint32_t lengthClass) const; // kClasses when there is none
    };

    // A freed block for up to 64 KB first rests as it is, for the next request of about its length. All that
    // rest join their neighbours when something longer is wanted, or when they become too many.
    static constexpr std::uint32_t kRestingClasses = 81, kMostResting = 4096;

    void addRoom(std::uint64_t begin, std::uint64_t end) const;

    struct Need;
    struct Place
    {
        std::uint32_t hole = 0, block = 0;
    };
    std::uint32_t place(const MemRequest& request, std::uint64_t length);
    Place fit(std::uint32_t hole, const Need& need) const;
    Place find(bool top, const Need& need) const;
    Place findAny(const Need& need) const;
    void cut(Place place, const Need& need);
    void release(std::uint32_t block);
    bool settle();
    bool grow(std::uint64_t length);

    void addHole(std::uint32_t block);
    void removeHole(std::uint32_t block);
    bool holds(std::uint32_t block) const;
    bool isListed(std::uint32_t hole) const;
    std::uint32_t largestHole() const;
    std::size_t roomIn(std::uint32_t hole) const;

    MemLock m_lock;
    bool m_open = false;
    // The arena's number, above it a count of its openings: what is freed after the arena was closed and
    // opened again is no block of the new one.
    std::uint16_t m_mark = 0;
    std::uint32_t m_name = 0;
    std::uint64_t m_begin = 0, m_growth = 0, m_limit = 0;
    std::size_t m_alignment = 0, m_secondAlignment = 0;
    std::uint32_t m_first = 0, m_end = 0; // headers; the last one has no block
    std::uint32_t m_middle = 0;           // the free block between the sides, 0 when they touch
    std::uint32_t m_border = 0;           // in or beside the middle: blocks from here on lie on the top side
    std::uint32_t m_restingBlocks = 0, m_restingBytes = 0;
    // The bottom side's, then the top side's.
    std::array<std::array<std::uint32_t, kRestingClasses>, 2> m_resting{}; // the latest of each class
    std::array<Holes, 2> m_holes{};
};
