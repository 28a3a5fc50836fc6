// Counts heap allocations, for benchmarks of paths that must make none.
#pragma once

#include <cstddef>

// Returns how often this thread has called operator new.
std::size_t countAllocations();
