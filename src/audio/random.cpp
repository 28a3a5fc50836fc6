/*
 * Holds the audio's own generator, which is seeded and drawn from here.
 */
#include "audio/random.h"

#include "system/random.h"

static Random32 s_random;

void AUDIO_seedRandom(std::uint32_t seed)
{
    s_random.seed(seed);
}

std::uint32_t AUDIO_random()
{
    return s_random.next();
}
