// The ground for everything but the feet (feet.h): a body that kneels, lies or slides rests on it, and no
// part sinks into it.
#pragma once

#include "forge/motion/figure.h"

namespace Motion
{

// The flesh around a joint, as far as the ground is concerned.
struct Flesh
{
    int bone;
    float radius; // metres
};
// The parts that can carry the body's weight, and the arms, which give way.
inline constexpr Flesh kBearingFlesh[] = {{kPelvis, 0.11f},
                                          {kWaist, 0.11f},
                                          {kChest, 0.12f},
                                          {kHead, 0.10f},
                                          {arm(kShoulder, kLeft), 0.06f},
                                          {arm(kShoulder, kRight), 0.06f},
                                          {leg(kHip, kLeft), 0.09f},
                                          {leg(kHip, kRight), 0.09f},
                                          {leg(kKnee, kLeft), 0.055f},
                                          {leg(kKnee, kRight), 0.055f}};
inline constexpr float kElbowRadius = 0.04f, kWristRadius = 0.03f;

// Raises the pelvis where trunk, head or knees would be under the ground. `rests` (0 to 1, a frame each) also
// lowers it until the lowest of them touches.
void settleBody(const Body& body, std::span<ClipFrame> frames, std::span<const float> rests);

// Bends the arms and lays the hands flat where they would be under the ground.
void keepArmsAboveGround(const Body& body, std::span<ClipFrame> frames);

} // namespace Motion
