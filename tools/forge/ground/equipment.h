// What every ground has: the ball, the goals' nets and the corner flags.
#pragma once

#include "forge/ground/baking.h"

namespace Forge::Ground
{

void writeEquipment(const Place& place, const Methods& methods);

} // namespace Forge::Ground
