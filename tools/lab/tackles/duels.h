// The kinds of duel that `lab tackles` stages, each varied by angle, speed and skill.
#pragma once

#include "lab/tackles/ring.h"
#include "system/random.h"

namespace Lab
{

struct DuelKind
{
    const char* name;
    // Plays one duel to its end, with its circumstances drawn from `dice`.
    void (*play)(Ring& ring, Random16& dice);
};
std::span<const DuelKind> duelKinds();

// Returns a number between the two.
inline float between(Random16& dice, float least, float most)
{
    return least + (most - least) * float(dice.next()) / 65535;
}

// A goalkeeper slides into the side of an attacker in his penalty area.
void playKeeperSlide(Ring& ring, Random16& dice);

} // namespace Lab
