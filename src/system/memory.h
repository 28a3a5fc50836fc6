// The game's own memory: one reserved region of 4 GB with up to 64 arenas. Its objects can be referred to by
// a 32-bit Ref<T> (ref.h), so everything that loaded files refer to is allocated here. Ordinary objects use
// the standard containers and the global operator new, which is not replaced.
//
// Every block has a tag that names its owner ("SGSM::Render Slots"). Any thread may call these functions.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Flags of an allocation. Bits 0 to 5 are the arena's number; 0 is the main arena.
inline constexpr std::uint32_t kMemArena = 0x3F;
// Allocates from the arena's top: for blocks that are freed soon, and for those that are made once and kept.
inline constexpr std::uint32_t kMemTop = 0x100;
inline constexpr std::uint32_t kMemLargest = 0x200;         // takes the block from the largest free one
inline constexpr std::uint32_t kMemSecondAlignment = 0x400; // aligns to MemArenaOptions::secondAlignment
inline constexpr std::uint32_t kMemData = 0x500;            // for loaded data and texture pools

// Sets the flags that replace flags of 0. Returns the previous ones.
std::uint32_t MEM_setdefaultflags(std::uint32_t flags);

// The memory isn't cleared. Returns null if the arena has no room, after calling the out-of-memory callback,
// or if the size is 4 GB or more.
[[nodiscard]] void* MEM_alloc(std::string_view tag, std::size_t size, std::uint32_t flags = 0);
// Makes (address + offset) a multiple of the alignment, which must be a power of two; 0 stands for the
// arena's own alignment. The offset must be a multiple of 16.
[[nodiscard]] void* MEM_allocaligned(std::string_view tag, std::size_t size, std::size_t alignment,
                                     std::size_t offset = 0, std::uint32_t flags = 0);
// The block's tag is "scope::name", or just the name if the scope is empty.
[[nodiscard]] void* MEM_allocscoped(std::string_view scope, std::string_view name, std::size_t size,
                                    std::uint32_t flags = 0, std::size_t alignment = 0,
                                    std::size_t offset = 0);
// Ignores null. An address that is no allocated block, and a block that was written past its end, are
// reported and not freed.
void MEM_free(void* block);
// Returns the requested size; 0 if the address is no allocated block.
std::size_t MEM_getsize(const void* block);

// Constructs an object in the region, so that a Ref<T> can refer to it.
template<class T, class... Arguments>
[[nodiscard]] T* MEM_new(std::string_view tag, std::uint32_t flags, Arguments&&... arguments)
{
    void* block = MEM_allocaligned(tag, sizeof(T), alignof(T), 0, flags);
    return block ? ::new (block) T(std::forward<Arguments>(arguments)...) : nullptr;
}
template<class T>
void MEM_delete(T* object)
{
    if (object)
        object->~T();
    MEM_free(object);
}

using MemOutOfMemory = void (*)(std::string_view tag, std::size_t size, std::uint32_t flags);
void MEM_setoutofmemory(MemOutOfMemory callback);

// Arenas. The memory must lie in the region, for example in a block of another arena, and still belongs to
// the caller.
struct MemArenaOptions
{
    std::size_t alignment = 16;
    std::size_t secondAlignment = 128;
};
bool MEM_createarena(int number, std::string_view name, void* base, std::size_t size,
                     MemArenaOptions options = {});
void MEM_destroyarena(int number);
int MEM_findfreearena(); // the first free number from 2 on; -1 if there is none
// These take an arena's number or an allocation's flags. The main arena grows by 512 MB when it is full; that
// future room isn't included.
std::size_t MEM_largestfree(std::uint32_t arena = 0); // the largest size that MEM_alloc() can serve
std::size_t MEM_totalfree(std::uint32_t arena = 0);
// Checks the blocks of all arenas. Reports the first damaged one and returns false.
bool MEM_checkall();

struct MemUse
{
    std::string tag;
    std::size_t blocks, bytes;
};
// Returns the allocated blocks, summed up by tag, the largest sums first.
std::vector<MemUse> MEM_uses();
// Prints what MEM_uses() returns, one line for each tag, and returns the number of blocks. For the program's
// end, when there should be none.
std::size_t MEM_reportleaks();

void MEM_clear(void* destination, std::size_t bytes);
// Fills 4-byte aligned words with the value. Odd bytes at either end get its lowest byte or 16 bits.
void MEM_fill(void* destination, std::uint32_t value, std::size_t bytes);
void MEM_fillbytes(void* destination, std::uint8_t value, std::size_t bytes);
void MEM_copy(void* destination, const void* source, std::size_t bytes); // the ranges must not overlap
void MEM_move(void* destination, const void* source, std::size_t bytes);

namespace System
{
// Copies the last byte first, so that the ranges may overlap if the destination has the higher address.
void copyBytesBackward(const std::byte* first, const std::byte* last, std::byte* destinationEnd);
} // namespace System
