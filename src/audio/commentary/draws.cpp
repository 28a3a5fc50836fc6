#include "audio/commentary/draws.h"

#include "system/random.h"

static Random32 s_chance, s_nameChance;

std::uint32_t COMMENTARY_random()
{
    return s_chance.next();
}

bool COMMENTARY_nameHappens(int percent)
{
    return int(s_nameChance.next() % 100) < percent;
}

void COMMENTARY_seed(std::uint32_t seed)
{
    s_chance.seed(seed);
    s_nameChance.seed(~seed);
}
