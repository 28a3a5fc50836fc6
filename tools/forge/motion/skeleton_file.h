// The game's own forms of the body and of what faces and hands put on: two object files.
#pragma once

#include "forge/motion/skeleton.h"

namespace Motion
{

// The Skeleton "skeleton".
std::vector<std::byte> encodeSkeleton(const Body& body);
// The AnimationBank "bank", from content/motion/faces_and_hands.txt. Fails with file and line.
std::vector<std::byte> encodeFacesAndHands(const Body& body, std::string_view text, std::string_view file);

} // namespace Motion
