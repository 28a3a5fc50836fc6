// Compiles content/motion/faces_and_hands.txt, the short clips that moves play on the face and the fingers,
// to compressed channels.
#pragma once

#include "forge/motion/skeleton.h"

namespace Motion
{

// Returns the object file of the AnimationBank "bank". Fails with file and line.
std::vector<std::byte> encodeFacesAndHands(const Body& body, std::string_view text, std::string_view file);

} // namespace Motion
