// The game's own form of the body: an object file.
#pragma once

#include "forge/motion/skeleton.h"

namespace Motion
{

// The Skeleton "skeleton".
std::vector<std::byte> encodeSkeleton(const Body& body);

} // namespace Motion
