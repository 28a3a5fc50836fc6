#include "kiv/host/random.h"

#include <random>

namespace
{

// Fills the generator's state as it was first published, not as the standard library would.
struct Seeding
{
    using result_type = std::uint32_t;
    std::uint32_t seed;

    void generate(auto first, auto last) const
    {
        for (std::uint32_t word = seed | 1; first != last; word *= 69069)
            *first++ = word;
    }
};

std::mt19937 seeded(std::uint32_t seed)
{
    Seeding seeding{seed};
    return std::mt19937(seeding);
}

std::mt19937 g_generator = seeded(4357);

} // namespace

void KivRandomSeed(std::uint32_t seed)
{
    g_generator = seeded(seed);
}

std::uint32_t KivRandom()
{
    return std::uint32_t(g_generator());
}
