// Address space from the operating system, for the game's own memory (system/memory.h).
#pragma once

#include <cstddef>

// Readable and writable; a page costs memory once it is written. Null when the system refuses.
std::byte* PLATFORM_reserve(std::size_t size);
