#include "platform/region.h"

#include <sys/mman.h>

std::byte* PLATFORM_reserve(std::size_t size)
{
    void* region =
        mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    return region == MAP_FAILED ? nullptr : static_cast<std::byte*>(region);
}
