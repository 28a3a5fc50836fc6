// A pool of equally large blocks in a buffer of the caller's, for small records that are allocated and freed
// all the time. The block freed last is reused first. Not thread-safe.
#pragma once

#include <cstddef>
#include <span>

struct FreeList
{
    std::byte* first = nullptr; // each free block begins with the address of the next one
};

// The remainder after the last whole block is not used.
void FREELIST_init(FreeList& list, std::span<std::byte> buffer, std::size_t blockSize);
void* FREELIST_take(FreeList& list); // null if all are taken
void FREELIST_return(FreeList& list, void* block);
