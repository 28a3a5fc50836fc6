// The random number generator of the movies' scripts. Linked machines use the same seed so that their menus
// agree. It works without a running player.
#pragma once

#include <cstdint>

void KivRandomSeed(std::uint32_t seed); // the lowest bit is ignored; the default seed is 4357
std::uint32_t KivRandom();
