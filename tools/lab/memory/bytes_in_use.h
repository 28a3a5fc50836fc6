// For checks that nothing stays allocated.
#pragma once

#include "system/memory.h"

namespace Lab
{

// Returns how many bytes of the memory region are allocated, over all tags.
inline std::size_t bytesInUse()
{
    std::size_t bytes = 0;
    for (const MemUse& use : MEM_uses())
        bytes += use.bytes;
    return bytes;
}

} // namespace Lab
