// What people wear and hold beside their kit. Each piece is a group that the scene switches.
#pragma once

#include "forge/people/body.h"

namespace People
{

// Adds the small pieces, which only the finest body shows.
void addJewellery(Parts& parts, const Anatomy& anatomy);
// Returns the pieces that come in the player's accessory colour, and the officials' cards and flags.
Parts accessoryParts(const Anatomy& anatomy, Swatch colour);

} // namespace People
