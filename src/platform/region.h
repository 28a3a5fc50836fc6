// Address space from the operating system, for the game's own memory (system/memory.h).
#pragma once

#include <cstddef>

// Begins at a multiple of its size, a power of two. Any access to the first `guard` bytes ends the program; a
// page of the others costs memory once it is written. Null when the system refuses.
std::byte* PLATFORM_reserve(std::size_t size, std::size_t guard);

// Has the C library keep freed memory instead of returning it to the system. A software graphics driver frees
// and allocates megabytes in every frame, and would otherwise pay for fresh pages each time.
void PLATFORM_keepFreedMemory();
