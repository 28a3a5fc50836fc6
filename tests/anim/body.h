// The players' skeleton, as the game's content describes it.
#pragma once

#include "forge/motion/skeleton.h"

#include <filesystem>

inline const Motion::Body& body()
{
    const auto source = std::filesystem::path(__FILE__).parent_path() / "../..";
    static const Motion::Body kBody = Motion::readBody(Forge::Place(source.string(), {}));
    return kBody;
}
