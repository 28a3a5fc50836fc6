// The game's own form of the body: an object file.
#pragma once

#include "forge/motion/skeleton.h"
#include "forge/object/object_writer.h"

namespace Motion
{

// The Skeleton "skeleton", in a model's file or in one of its own.
void addSkeleton(Forge::ObjectWriter& file, const Body& body);
std::vector<std::byte> encodeSkeleton(const Body& body);

} // namespace Motion
