// lab memory [--steps N] [--seed N]: fills and empties arenas at random and checks that no block touches
// another, that each lies where it was asked for and that an emptied arena is whole again.

#include "system/memory.h"
#include "lab/lab.h"
#include "platform/clock.h"
#include "system/ref.h"

#include <random>

namespace
{

struct Block
{
    std::uint32_t* words = nullptr;
    std::size_t size = 0;
};

class Filler
{
public:
    Filler(int arena, std::size_t places, std::size_t longest, unsigned seed)
        : m_arena(std::uint32_t(arena)), m_random(seed), m_blocks(places), m_longest(double(longest))
    {
    }
    ~Filler() { empty(); }

    // Frees the block at a random place or puts one there. False when a check fails.
    bool step(bool check)
    {
        Block& block = m_blocks[m_random() % m_blocks.size()];
        if (block.words)
            return release(block, check);

        block.size = std::size_t(std::pow(m_longest, m_random() / 4294967296.0));
        const std::uint32_t kind = m_random();
        const std::uint32_t flags = m_arena | (kind % 3 ? 0 : kMemTop);
        const std::size_t alignment = kind / 3 % 8 ? 0 : 64;
        void* memory = MEM_allocaligned("Lab::Block", block.size, alignment, 0, flags);
        if (!memory)
            return fail(block, "no room");
        block.words = static_cast<std::uint32_t*>(memory);
        if (!check)
            return true;
        if (!MEM_contains(memory, block.size) || (alignment && MEM_offsetof(memory) % alignment != 0))
            return fail(block, "misplaced");
        MEM_fill(memory, MEM_offsetof(memory), block.size);
        return true;
    }

    bool empty(bool check = false)
    {
        bool sound = true;
        for (Block& block : m_blocks)
            if (block.words)
                sound &= release(block, check);
        return sound;
    }

    std::size_t blocks() const
    {
        return std::size_t(std::count_if(m_blocks.begin(), m_blocks.end(),
                                         [](const Block& b) { return b.words != nullptr; }));
    }
    std::size_t bytes() const
    {
        std::size_t sum = 0;
        for (const Block& block : m_blocks)
            sum += block.words ? block.size : 0;
        return sum;
    }

private:
    bool release(Block& block, bool check)
    {
        bool sound = !check || MEM_getsize(block.words) == block.size;
        for (std::size_t i = 0; check && i < block.size / 4; i++)
            sound &= block.words[i] == MEM_offsetof(block.words);
        if (!sound)
            fail(block, "overwritten");
        MEM_free(block.words);
        block.words = nullptr;
        return sound;
    }
    bool fail(const Block& block, const char* what)
    {
        std::printf("arena %u: a block of %zu bytes: %s\n", m_arena, block.size, what);
        return false;
    }

    std::uint32_t m_arena;
    std::mt19937 m_random;
    std::vector<Block> m_blocks;
    double m_longest;
};

// "31.2 MB"
std::string sized(std::size_t bytes)
{
    char text[32];
    std::snprintf(text, sizeof text, bytes < 1'000'000 ? "%.1f KB" : "%.1f MB",
                  double(bytes) / (bytes < 1'000'000 ? 1e3 : 1e6));
    return text;
}

struct Row
{
    const char* name;
    int arena;
    std::size_t places, longest;
};

// Prints the arena's line.
bool show(const Row& row, int steps, unsigned seed)
{
    const std::size_t whole = MEM_largestfree(std::uint32_t(row.arena));
    Filler filler(row.arena, row.places, row.longest, seed);
    bool sound = true;
    for (int i = 0; i < steps && sound; i++)
        sound = filler.step(true) && (i % (steps / 20 + 1) != 0 || MEM_checkall());
    const std::size_t blocks = filler.blocks(), bytes = filler.bytes();
    const std::size_t largest = MEM_largestfree(std::uint32_t(row.arena));
    sound = sound && filler.empty(true) && MEM_checkall();

    const std::uint64_t begin = PLATFORM_threadNanoseconds();
    for (int i = 0; i < steps && sound; i++)
        sound = filler.step(false);
    const double each = double(PLATFORM_threadNanoseconds() - begin) / steps;
    filler.empty();

    const bool again = MEM_largestfree(std::uint32_t(row.arena)) == whole;
    std::printf("%-22s %8zu %10s %14s %8.0f ns   %s\n", row.name, blocks, sized(bytes).c_str(),
                sized(largest).c_str(), each, again ? "whole again" : "IN PIECES");
    return sound && again;
}

int memory(const Lab::Arguments& arguments)
{
    const int steps = arguments.number("--steps", 200'000);
    const auto seed = unsigned(arguments.number("--seed", 1));
    std::printf("Blocks come and go at random, a third of them from the arena's top: %d steps an arena.\n\n"
                "%-22s %8s %10s %14s %11s   %s\n",
                steps, "arena", "blocks", "bytes", "largest free", "a step", "emptied");

    // Arenas over blocks of others, two deep.
    void* pictures = MEM_alloc("Lab::Pictures", 64 << 20, kMemTop);
    bool sound = pictures && MEM_createarena(2, "Pictures", pictures, MEM_getsize(pictures), {64, 128});
    void* glyphs = MEM_alloc("Lab::Glyphs", 2 << 20, 2);
    sound = sound && glyphs && MEM_createarena(3, "Glyphs", glyphs, MEM_getsize(glyphs));

    const Row rows[] = {{"main", 0, 8000, 64 << 10},
                        {"Pictures (in main)", 2, 200, 1 << 20},
                        {"Glyphs (in Pictures)", 3, 2000, 4 << 10}};
    for (const Row& row : rows)
        sound = sound && show(row, steps, seed);

    MEM_destroyarena(3);
    MEM_free(glyphs);
    MEM_destroyarena(2);
    MEM_free(pictures);

    std::printf("\nStill allocated: %s\n", MEM_uses().empty() ? "nothing" : "");
    for (const MemUse& use : MEM_uses())
        std::printf("%10zu bytes in %5zu blocks of \"%s\"\n", use.bytes, use.blocks, use.tag.c_str());
    return sound && MEM_uses().empty() ? 0 : 1;
}

const Lab::Subject kSubject("memory", "arenas at work: fills, empties and checks them at random", memory);

} // namespace
