// One arena: a range of the memory region, divided into blocks. Only memory.cpp uses it. Addresses are
// offsets from the region's start; 0 means none. Any thread may call it.
//
//     tag | MemBlockHeader | the caller's bytes | "BEND" | padding up to the next tag
//
// Ordinary blocks are allocated from the bottom upwards, those with kMemTop from the top downwards; the
// largest free block lies in the middle. A side reuses its own freed blocks first, so that long-lived blocks
// at the top never split the memory below.
#pragma once

#include "system/memory.h"

#include <array>
#include <atomic>
#include <optional>

struct MemBlockHeader
{
    std::uint16_t magic;
    std::uint16_t mark; // identifies the arena (MemArena::m_mark)
    std::uint32_t size; // as the caller requested it
    // Offsets of the neighbouring headers; the first block has 0, the arena's end refers to itself.
    std::uint32_t previous, next;
};
static_assert(sizeof(MemBlockHeader) == 16);

struct MemRequest
{
    std::size_t size;
    // (block + offset) is a multiple of the alignment; alignment 0 stands for the arena's own.
    std::size_t alignment, offset;
    std::uint32_t flags;
    std::uint32_t tag;
};

struct MemFault
{
    const char* what; // such as "was freed already"
    std::uint32_t block;
    std::uint32_t tag = 0; // 0 if unknown
};

// A spin lock: it is usually held for a few nanoseconds, so taking it must be cheaper than a mutex.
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
    // Opens the arena on the range [begin, end). When it is full it grows by the same size, up to `limit`.
    // Returns false if it is open already or the range is too small for a single block.
    bool open(int number, std::uint32_t name, std::uint64_t begin, std::uint64_t end, std::uint64_t limit,
              MemArenaOptions options);
    void close();
    bool isOpen();
    std::uint32_t name() const { return m_name; }

    std::uint32_t take(const MemRequest& request); // returns 0 if there is no room
    // Frees a block. A damaged block is not freed, but returned as a fault.
    std::optional<MemFault> give(std::uint32_t block);
    // For an address that is probably a block: its arena's number, and its requested size, which is 0 if the
    // block isn't allocated.
    static int numberOf(std::uint32_t block);
    static std::size_t sizeOf(std::uint32_t block);

    std::size_t largestFree();
    std::size_t totalFree();
    std::optional<MemFault> check();

    struct Use
    {
        std::uint32_t tag, size;
    };
    void addUses(std::vector<Use>& uses); // adds all allocated blocks

private:
    // Free blocks, in one list for each class of lengths.
    struct Holes
    {
        static constexpr std::uint32_t kClasses = 256;
        std::array<std::uint64_t, kClasses / 64> filled;
        std::array<std::uint32_t, kClasses> first;
        // Returns the first class from this one on that has a block, or kClasses.
        std::uint32_t filledFrom(std::uint32_t lengthClass) const;
    };

    // A freed block of up to 64 KB first "rests": it isn't joined with its neighbours, so that the next
    // request of a similar size can take it at once. All resting blocks are joined when a longer one is
    // needed, or when there are too many.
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
    // The arena's number, plus a count of how often it was opened in the higher bits. It reveals blocks that
    // were allocated before the arena was closed and opened again.
    std::uint16_t m_mark = 0;
    std::uint32_t m_name = 0;
    std::uint64_t m_begin = 0, m_growth = 0, m_limit = 0;
    std::size_t m_alignment = 0, m_secondAlignment = 0;
    std::uint32_t m_first = 0, m_end = 0; // first header, and the header that marks the end
    std::uint32_t m_middle = 0;           // the free block between the two sides; 0 if they touch
    std::uint32_t m_border = 0;           // blocks from this offset on belong to the top side
    std::uint32_t m_restingBlocks = 0, m_restingBytes = 0;
    // For each side (bottom, top) and class, the block that was freed last.
    std::array<std::array<std::uint32_t, kRestingClasses>, 2> m_resting{};
    std::array<Holes, 2> m_holes{};
};
