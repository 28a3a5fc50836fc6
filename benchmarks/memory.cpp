#include "system/memory.h"
#include "hot_path.h"

// 3,000 blocks live: 16 bytes to 64 KB, as many between 16 and 32 bytes as between 32 and 64 KB, a quarter of
// them from the top. Each pass frees one at random and puts another in its place.
HOT_PATH("memory: free and allocate, mixed sizes and ends", at_most(50, "ns"))
{
    std::array<std::uint32_t, 1024> sizes;
    for (std::size_t i = 0; i < sizes.size(); i++)
        sizes[i] = std::uint32_t(std::exp2(4 + 12.0 * double(i) / double(sizes.size() - 1)));

    std::vector<void*> blocks(3000);
    std::uint32_t random = 1;
    for (auto _ : state)
    {
        random ^= random << 13;
        random ^= random >> 17;
        random ^= random << 5;
        void*& block = blocks[std::uint64_t(random) * blocks.size() >> 32];
        MEM_free(block);
        block = MEM_alloc("Bench::Block", sizes[random % sizes.size()], random & 0xC00 ? 0 : kMemTop);
    }
    for (void* block : blocks)
        MEM_free(block);
}
