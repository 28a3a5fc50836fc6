// lab memory [--steps N] [--seed N]: fills and empties arenas at random. Checks that every block lies where
// it was asked for and keeps its contents, and that an emptied arena is whole again.

#include "system/memory.h"
#include "lab/lab.h"
#include "platform/clock.h"
#include "system/ref.h"

#include <random>

namespace
{

struct Row
{
    const char* name;
    std::uint32_t arena;
    std::size_t places, longest; // how many blocks there may be, and their size
};

// Frees what lies in its place, or puts a block there.
struct Step
{
    std::uint32_t place, size, alignment, flags;
};

std::vector<Step> draw(const Row& row, int steps, unsigned seed)
{
    std::mt19937 random(seed);
    std::vector<Step> plan;
    for (int i = 0; i < steps; i++)
    {
        // As many between 16 and 32 bytes as between 32 and 64 KB.
        const double size = std::pow(double(row.longest), random() / 4294967296.0);
        plan.push_back({std::uint32_t(random() % row.places), std::uint32_t(size), random() % 16 ? 0u : 64u,
                        row.arena | (random() % 3 ? 0 : kMemTop)});
    }
    return plan;
}

bool fail(const char* what, std::size_t size)
{
    std::printf("a block of %zu bytes %s\n", size, what);
    return false;
}

bool isWhole(const std::uint32_t* block, std::size_t size)
{
    if (MEM_getsize(block) != size)
        return fail("has another size", size);
    if (!std::all_of(block, block + size / 4,
                     [&](std::uint32_t word) { return word == MEM_offsetof(block); }))
        return fail("was overwritten", size);
    return true;
}

using Blocks = std::vector<std::uint32_t*>;

bool run(const std::vector<Step>& plan, Blocks& blocks, bool check)
{
    for (std::size_t i = 0; i < plan.size(); i++)
    {
        const Step& step = plan[i];
        std::uint32_t*& block = blocks[step.place];
        if (block)
        {
            if (check && !isWhole(block, MEM_getsize(block)))
                return false;
            MEM_free(block);
            block = nullptr;
            continue;
        }
        void* memory = MEM_allocaligned("Lab::Block", step.size, step.alignment, 0, step.flags);
        if (!memory)
            return fail("found no room", step.size);
        block = static_cast<std::uint32_t*>(memory);
        if (!check)
            continue;
        if (!MEM_contains(memory, step.size) || (step.alignment && MEM_offsetof(memory) % step.alignment))
            return fail("is misplaced", step.size);
        MEM_fill(memory, MEM_offsetof(memory), step.size);
        if (i % (plan.size() / 20 + 1) == 0 && !MEM_checkall())
            return false;
    }
    return true;
}

// What is said to be the largest free block can be had, from either end.
bool takeLargest(std::uint32_t arena)
{
    for (const std::uint32_t flags : {arena, arena | kMemTop})
    {
        const std::size_t largest = MEM_largestfree(arena);
        void* block = MEM_alloc("Lab::Largest", largest, flags);
        MEM_free(block);
        if (!block || MEM_largestfree(arena) != largest)
            return fail("was promised and found no room", largest);
    }
    return true;
}

void empty(Blocks& blocks)
{
    for (std::uint32_t*& block : blocks)
        MEM_free(std::exchange(block, nullptr));
}

// "31.2 MB"
std::string sized(std::size_t bytes)
{
    char text[32];
    const bool mega = bytes >= 1'000'000;
    std::snprintf(text, sizeof text, "%.1f %s", double(bytes) / (mega ? 1e6 : 1e3), mega ? "MB" : "KB");
    return text;
}

bool show(const Row& row, int steps, unsigned seed)
{
    const std::size_t whole = MEM_largestfree(row.arena);
    const std::vector<Step> plan = draw(row, steps, seed);
    Blocks blocks(row.places);
    bool sound = run(plan, blocks, true) && takeLargest(row.arena) && MEM_checkall();

    std::size_t count = 0, bytes = 0;
    for (const std::uint32_t* block : blocks)
    {
        count += block != nullptr;
        bytes += MEM_getsize(block);
    }
    const std::size_t largest = MEM_largestfree(row.arena);

    const std::uint64_t begin = PLATFORM_threadNanoseconds();
    sound = sound && run(plan, blocks, false);
    const double each = double(PLATFORM_threadNanoseconds() - begin) / steps;

    empty(blocks);
    const bool again = MEM_checkall() && MEM_largestfree(row.arena) == whole;
    std::printf("%-22s %6zu %10s %13s %7.0f ns   %s\n", row.name, count, sized(bytes).c_str(),
                sized(largest).c_str(), each, again ? "yes" : "NO");
    return sound && again;
}

int memory(const Lab::Arguments& arguments)
{
    const int steps = arguments.number("--steps", 200'000);
    const auto seed = unsigned(arguments.number("--seed", 1));

    // Arenas over blocks of others, two deep.
    void* pictures = MEM_alloc("Lab::Pictures", 64 << 20, kMemTop);
    bool sound = pictures && MEM_createarena(2, "Pictures", pictures, MEM_getsize(pictures), {64, 128});
    void* glyphs = sound ? MEM_alloc("Lab::Glyphs", 2 << 20, 2) : nullptr;
    sound = glyphs && MEM_createarena(3, "Glyphs", glyphs, MEM_getsize(glyphs));

    std::printf("%d times an arena, a random block is allocated or freed, a third of them from its top:\n\n"
                "%-22s %6s %10s %13s %10s   %s\n",
                steps, "arena", "blocks", "bytes", "largest free", "a step", "whole again when emptied");
    for (const Row& row : {Row{"main", 0, 6000, 64 << 10}, Row{"Pictures (in main)", 2, 200, 1 << 20},
                           Row{"Glyphs (in Pictures)", 3, 2000, 4 << 10}})
        sound = sound && show(row, steps, seed);

    MEM_destroyarena(3);
    MEM_free(glyphs);
    MEM_destroyarena(2);
    MEM_free(pictures);

    const std::vector<MemUse> uses = MEM_uses();
    std::printf("\nStill allocated:%s\n", uses.empty() ? " nothing" : "");
    for (const MemUse& use : uses)
        std::printf("%10zu bytes in %5zu blocks: %s\n", use.bytes, use.blocks, use.tag.c_str());
    return sound && uses.empty() ? 0 : 1;
}

const Lab::Subject kSubject("memory", "arenas at work: fills, empties and checks them at random",
                            {{"--steps COUNT", "how many blocks to allocate or free"},
                             {"--seed N", "for the random choices"}},
                            memory);

} // namespace
