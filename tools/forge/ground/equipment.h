// What every ground has: the ball, the goals' nets, the corner flags and those that supporters wave.
#pragma once

#include "forge/ground/baking.h"

namespace Forge::Ground
{

void writeEquipment(const Place& place, const Methods& methods);
void writeWavingFlags(const Place& place, const Methods& methods);

} // namespace Forge::Ground
