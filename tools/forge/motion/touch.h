// Where a body meets the ball, and where the ball is meanwhile.
#pragma once

#include "forge/motion/keys.h"

namespace Motion
{

struct BallFlight
{
    float way = 0,
          speed = 0; // after the last touch: degrees to the left of where he began to look, metres a second
    bool kicked = false; // else he takes it along
};

// The ball's centre when this part of the body touches it, on the pitch.
Vector3 ballAt(const Body& body, const ClipFrame& frame, const KeyedTouch& touch);

// Moves the foot of each touch to the ball's height, and puts the ball into every frame.
void meetBall(const Body& body, std::span<ClipFrame> frames, std::span<const KeyedTouch> touches,
              const BallFlight& flight);

} // namespace Motion
