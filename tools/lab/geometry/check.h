// lab geometry --check: random shapes of every class against the boundaries of boundary.h.
#pragma once

#include <cstdint>

namespace Lab
{

// Draws that many pairs of each two classes. Prints what it found, and returns whether all is right.
bool checkGeometry(int pairs, std::uint32_t seed);

} // namespace Lab
