// Feet on the ground. Mixed and turned motions let them glide; here each gets a place and keeps it.
#pragma once

#include "forge/motion/figure.h"

namespace Motion
{

using StandingFeet = std::vector<std::array<bool, 2>>; // left and right, a frame each

// Which foot rests on the ground in a motion that is still as it was written.
StandingFeet findStandingFeet(const Body& body, std::span<const ClipFrame> frames);

// What stands at the first or the last frame stays there: other motions end or go on with it. A foot that
// must be elsewhere at the end takes a small step. One that plays the ball does it as the motion has it.
void plantFeet(const Body& body, std::span<ClipFrame> frames, StandingFeet down, const StandingFeet& plays);

} // namespace Motion
