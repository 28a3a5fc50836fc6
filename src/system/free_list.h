// Blocks of one size in a buffer of the caller's: for small records that come and go all the time. The block
// returned last is taken first. One thread at a time.
#pragma once

#include <cstddef>
#include <span>

struct FreeList
{
    std::byte* first = nullptr; // a free block begins with the address of the next
};

// What is left of the buffer behind the last whole block is not used.
void FREELIST_init(FreeList& list, std::span<std::byte> buffer, std::size_t blockSize);
void* FREELIST_take(FreeList& list); // null when all are taken
void FREELIST_return(FreeList& list, void* block);
