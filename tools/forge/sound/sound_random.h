// Random numbers for made sounds. Each take seeds its own from its name, so that it sounds the same in every
// build and different from the others.
#pragma once

#include "system/power.h"
#include "system/random.h"

#include <string_view>

namespace Forge
{

class SoundRandom
{
public:
    explicit SoundRandom(std::string_view name)
    {
        std::uint32_t seed = 2166136261;
        for (const char letter : name)
            seed = (seed ^ std::uint8_t(letter)) * 16777619;
        m_random.seed(seed);
        for (int i = 0; i < 8; ++i)
            m_random.next();
    }
    std::uint32_t word() { return m_random.next(); }
    float between(float low, float high) { return low + (high - low) * (float(word() >> 8) / 16777216.0f); }
    // About normal: a sum of evenly spread ones.
    float normal(float deviation)
    {
        return deviation * 1.732f * (between(-1, 1) + between(-1, 1) + between(-1, 1)) / 1.732f;
    }
    float logNormal(float median, float deviation)
    {
        return median * float(MATH_exp(double(normal(deviation))));
    }

private:
    Random32 m_random;
};

} // namespace Forge
