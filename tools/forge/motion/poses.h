// The frames of a keyed motion: its key poses, with hands and feet brought to the places that it names.
#pragma once

#include "forge/motion/feet.h"
#include "forge/motion/keys.h"

namespace Motion
{

struct KeyedFrames
{
    std::vector<ClipFrame> frames;
    StandingFeet down;
};

// `moments` says which moment of the keys each frame shows.
KeyedFrames framesOf(const Body& body, const KeyedMotion& keys, std::span<const float> moments);

} // namespace Motion
