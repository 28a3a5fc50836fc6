/*
 * Replaces the program's global operator new and delete by malloc and free, and counts the calls
 * of new separately for each thread.
 */
#include "allocations.h"

#include <cstdlib>
#include <new>

static thread_local std::size_t s_allocations = 0;

std::size_t countAllocations()
{
    return s_allocations;
}

void* operator new(std::size_t size)
{
    ++s_allocations;
    // malloc(0) may return null, which would look like a failure here, so a size of zero asks for
    // one byte.
    if (void* block = std::malloc(size ? size : 1))
        return block;
    throw std::bad_alloc();
}

void operator delete(void* block) noexcept
{
    std::free(block);
}

void operator delete(void* block, std::size_t) noexcept
{
    std::free(block);
}
