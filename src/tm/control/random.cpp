#include "tm/control/random.h"

namespace TM
{

Random& Random::get()
{
    static Random random;
    return random;
}

void Random::seed(std::span<const std::uint32_t, kStreams * kLimbs> seeds)
{
    for (std::size_t stream = 0; stream < kStreams; stream++)
    {
        std::ranges::copy(seeds.subspan(stream * kLimbs, kLimbs), m_streams[stream].begin());
        m_drawCounts[stream] = 0;
    }
}

std::uint32_t Random::next(RandomStream stream)
{
    constexpr std::uint32_t kLow = 0xFFFF;
    Limbs& limbs = m_streams[std::size_t(stream)];
    // Adds to each limb the one below it, with carry.
    std::uint32_t carry = 0;
    for (std::size_t i = kLimbs - 1; i > 0; i--)
    {
        const std::uint32_t sum = limbs[i] + (limbs[i - 1] + carry);
        limbs[i - 1] = sum & kLow;
        carry = sum >> 16;
    }
    // The lowest limb counts the steps; an overflow is carried to the limbs above.
    for (std::size_t i = kLimbs; i-- > 0;)
    {
        limbs[i] = (limbs[i] + 1) & kLow;
        if (limbs[i] != 0)
            break;
    }
    m_drawCounts[std::size_t(stream)]++;
    return limbs[0];
}

} // namespace TM
