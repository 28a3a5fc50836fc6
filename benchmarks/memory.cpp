#include "system/memory.h"
#include "hot_path.h"

#include <random>

// 4,000 live blocks of 16 bytes to 64 KB, small ones more often, a quarter of them from the top. Each pass
// frees one and allocates another in its place.
HOT_PATH("memory: free and allocate, mixed sizes and ends", at_most(50, "ns"))
{
    struct Step
    {
        std::size_t place, size;
        std::uint32_t flags;
    };
    std::mt19937 random(1);
    std::vector<Step> steps(1 << 16);
    for (Step& step : steps)
        step = {random() % 4000, std::size_t(std::exp2(4 + 12 * (random() / 4294967296.0))),
                random() % 4 ? 0 : kMemTop};

    std::vector<void*> blocks(4000);
    std::size_t next = 0;
    for (auto _ : state)
    {
        const Step& step = steps[next++ % steps.size()];
        MEM_free(blocks[step.place]);
        blocks[step.place] = MEM_alloc("Bench::Block", step.size, step.flags);
    }
    for (void* block : blocks)
        MEM_free(block);
}
