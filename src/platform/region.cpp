#include "platform/region.h"

#include <cstdint>
#include <malloc.h>
#include <sys/mman.h>

std::byte* PLATFORM_reserve(std::size_t size, std::size_t guard)
{
    // Within twice the size there is always an aligned range. The rest is returned to the system.
    void* found = mmap(nullptr, 2 * size, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (found == MAP_FAILED)
        return nullptr;
    auto* begin = static_cast<std::byte*>(found);
    const std::size_t before = -reinterpret_cast<std::uintptr_t>(begin) & (size - 1);
    std::byte* region = begin + before;
    if (before)
        munmap(begin, before);
    munmap(region + size, size - before);
    if (mprotect(region + guard, size - guard, PROT_READ | PROT_WRITE) != 0)
    {
        munmap(region, size);
        return nullptr;
    }

    // Huge pages: a match touches 100 MB while it loads, which would cause many page faults.
    madvise(region, size, MADV_HUGEPAGE);
    return region;
}

void PLATFORM_keepFreedMemory()
{
#ifdef M_TRIM_THRESHOLD
    constexpr int kMegabyte = 1 << 20;
    mallopt(M_TRIM_THRESHOLD, 64 * kMegabyte);
    // Blocks above this size still come from the system and are returned when they are freed.
    mallopt(M_MMAP_THRESHOLD, 16 * kMegabyte);
#endif
}
