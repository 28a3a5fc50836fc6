// Reserves address space for the game's own memory (system/memory.h).
#pragma once

#include <cstddef>

// Returns an address that is a multiple of `size`, which must be a power of two; null if the system refuses.
// Any access to the first `guard` bytes crashes the program. Each other page takes up memory only once it is
// written.
std::byte* PLATFORM_reserve(std::size_t size, std::size_t guard);

// Has the C library keep freed memory instead of returning it to the system. A software graphics driver frees
// and allocates megabytes in every frame, and would otherwise pay for fresh pages each time.
void PLATFORM_keepFreedMemory();
