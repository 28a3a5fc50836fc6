// One arena: a range of the memory region, cut into blocks. Only memory.cpp calls it. Places are offsets from
// the region's start, 0 is none. Every call locks the arena.
//
//     tag | MemBlockHeader | what the caller gets | "BEND" | room up to the next tag
//
// Blocks from the bottom grow upwards, those from the top (kMemTop) downwards, and the free middle lies
// between them. Holes on either side serve that side first, so that what is made once at the top never
// splits the room below.
#pragma once

#include "system/memory.h"

#include <array>
#include <mutex>
#include <optional>

struct MemBlockHeader
{
    std::uint16_t magic;
    std::uint16_t flags;          // the arena's number and kMemTop, as allocated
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
    const char* what;        // "was freed already"
    std::uint32_t block = 0; // 0 where none can be named
    std::uint32_t tag = 0, size = 0;
};

class MemArena
{
public:
    // The range is [begin, end); grows up to the limit when it is full. False when there is no room for a
    // block.
    bool open(int number, std::uint32_t name, std::uint64_t begin, std::uint64_t end, std::uint64_t limit,
              MemArenaOptions options);
    void close();
    bool isOpen();

    std::uint32_t take(const MemRequest& request); // 0 when there is no room
    // A block that was written past its end is freed all the same; any other fault leaves all as it is.
    std::optional<MemFault> give(std::uint32_t block);

    // What stands before a block, or before what is taken for one.
    static MemBlockHeader headerOf(std::uint32_t block);

    std::size_t largestFree();
    std::size_t totalFree();
    std::optional<MemFault> check();
    std::uint32_t name() const { return m_name; }

    struct Use
    {
        std::uint32_t tag, size;
    };
    void addUses(std::vector<Use>& uses); // of all live blocks

private:
    // Free blocks by length: each class holds those up to 1/32 longer than its shortest.
    struct Holes
    {
        static constexpr std::uint32_t kClasses = 768;
        std::array<std::uint64_t, kClasses / 64> filled;
        std::array<std::uint32_t, kClasses> first;
        std::uint32_t fullFrom(std::uint32_t lengthClass) const; // kClasses when there is none
    };

    bool holds(std::uint32_t block) const;
    bool isLinked(std::uint32_t block) const;
    bool isHole(std::uint32_t block) const;
    bool isListed(std::uint32_t hole) const;
    Holes& holesAt(std::uint32_t block) { return m_holes[block >= m_border]; }
    void addFree(std::uint32_t block);
    void removeFree(std::uint32_t block);
    void release(std::uint32_t block);
    bool grow(std::uint64_t length);

    struct Place
    {
        std::uint32_t hole = 0, block = 0;
    };
    struct Need;
    Place fit(std::uint32_t hole, const Need& need) const;
    Place find(const Need& need) const;
    Place findSlowly(const Need& need) const;
    void cut(Place place, const Need& need);
    std::uint32_t largestHole() const;
    std::size_t roomIn(std::uint32_t hole) const;

    std::mutex m_lock;
    bool m_open = false;
    std::uint16_t m_number = 0;
    std::uint32_t m_name = 0;
    std::uint64_t m_begin = 0, m_limit = 0;
    std::uint32_t m_first = 0, m_end = 0; // headers; the last one has no block
    std::uint32_t m_middle = 0;           // the free block between the sides, 0 when they touch
    std::uint32_t m_border = 0;           // in or beside the middle: blocks from here on lie on the top side
    MemArenaOptions m_options;
    std::array<Holes, 2> m_holes{};
};
