// The game's own memory: one reserved region of 4 GB with up to 64 arenas in it. What lies here can be
// reached by a 32-bit Ref<T> (ref.h), so everything that files point into is allocated here. Ordinary objects
// use the standard containers and the global operator new, which is not replaced.
//
// Every block carries a tag that names its owner ("SGSM::Render Slots"). All calls may come from any thread.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Flags of an allocation; bits 0..5 are the arena's number, 0 the main arena.
inline constexpr std::uint32_t kMemArena = 0x3F;
inline constexpr std::uint32_t kMemTop = 0x100;             // from the arena's top: temporary or made once
inline constexpr std::uint32_t kMemLargest = 0x200;         // out of the largest free block
inline constexpr std::uint32_t kMemSecondAlignment = 0x400; // the arena's second alignment
inline constexpr std::uint32_t kMemData = 0x500;            // loaded data and texture pools

// Stands in for a flags word of 0. Returns the old value.
std::uint32_t MEM_setdefaultflags(std::uint32_t flags);

// Not cleared. Null when the arena has no room (after the out-of-memory callback) or the size is 4 GB or
// more.
[[nodiscard]] void* MEM_alloc(std::string_view tag, std::size_t size, std::uint32_t flags = 0);
// (address + offset) is a multiple of the alignment, a power of two; 0 is the arena's own. The offset is a
// multiple of 16.
[[nodiscard]] void* MEM_allocaligned(std::string_view tag, std::size_t size, std::size_t alignment,
                                     std::size_t offset = 0, std::uint32_t flags = 0);
// The tag is scope::name, the name alone when the scope is empty.
[[nodiscard]] void* MEM_allocscoped(std::string_view scope, std::string_view name, std::size_t size,
                                    std::uint32_t flags = 0, std::size_t alignment = 0,
                                    std::size_t offset = 0);
// Null is ignored. A pointer that is no live block is reported and left alone, and so is a block that was
// written past its end.
void MEM_free(void* block);
// The size that was asked for; 0 for what is no live block.
std::size_t MEM_getsize(const void* block);

// An object in the region, for what images refer to.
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

// Arenas. The range must lie in the region (a block of another arena does) and stays the caller's.
struct MemArenaOptions
{
    std::size_t alignment = 16;
    std::size_t secondAlignment = 128;
};
bool MEM_createarena(int number, std::string_view name, void* base, std::size_t size,
                     MemArenaOptions options = {});
void MEM_destroyarena(int number);
int MEM_findfreearena(); // from 2 upward; -1 when all are taken
// Of an arena, by its number or a flags word that holds it. Only the main arena grows, by 512 MB when it is
// full: that room does not count before.
std::size_t MEM_largestfree(std::uint32_t arena = 0); // MEM_alloc can serve exactly this size
std::size_t MEM_totalfree(std::uint32_t arena = 0);
// Walks every arena in use; reports the first that is damaged and returns false.
bool MEM_checkall();

struct MemUse
{
    std::string tag;
    std::size_t blocks, bytes;
};
// What is allocated now, by tag, the most bytes first.
std::vector<MemUse> MEM_uses();
// For the end of the program, when nothing should be allocated any more: prints that list, a line for each
// tag, and returns the number of blocks.
std::size_t MEM_reportleaks();

void MEM_clear(void* destination, std::size_t bytes);
// Repeats the 32-bit value at 4-byte aligned addresses; the ends take its low byte and low 16 bits.
void MEM_fill(void* destination, std::uint32_t value, std::size_t bytes);
void MEM_fillbytes(void* destination, std::uint8_t value, std::size_t bytes);
void MEM_copy(void* destination, const void* source, std::size_t bytes); // no overlap
void MEM_move(void* destination, const void* source, std::size_t bytes);

namespace System
{
// From the end: safe when the bytes move to higher addresses.
void copyBytesBackward(const std::byte* first, const std::byte* last, std::byte* destinationEnd);
} // namespace System
