// The random numbers of the movies' scripts. Linked machines seed them alike, so that their menus agree. They
// need no running player.
#pragma once

#include <cstdint>

void KivRandomSeed(std::uint32_t seed); // the lowest bit does not count; unseeded is 4357
std::uint32_t KivRandom();
