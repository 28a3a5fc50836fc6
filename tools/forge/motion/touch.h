// Where a body meets the ball, and where the ball is meanwhile.
#pragma once

#include "forge/motion/keys.h"

namespace Motion
{

struct BallFlight
{
    float way = 0,
          speed = 0; // after the last touch: degrees to the left of where he began to look, metres a second
    bool kicked = false;   // else he takes it along
    float upwards = 11.3f; // degrees by which the palms that stop it are tilted up
};

// A place on the skin and the direction in which it faces, on the pitch.
struct SkinPoint
{
    Vector3 place, outwards;
};
SkinPoint skinAt(const Body& body, const ClipFrame& frame, BallPart part, Spot spot);

// The ball's centre when this part of the body touches it, on the pitch.
Vector3 ballAt(const Body& body, const ClipFrame& frame, const KeyedTouch& touch);

// Brings the hands of the touches behind a ball whose centre is there, so that it rebounds as the flight
// says. The arms go over to it and back within some frames. After a touch that lasts, they draw the ball to
// the chest.
void reachForBall(const Body& body, std::span<ClipFrame> frames, std::span<const KeyedTouch> touches,
                  Vector3 ball, const BallFlight& flight);

// Moves the foot of each touch to the ball's height, and puts the ball into every frame. `stoppedAt` is
// where hands have reached for it.
void meetBall(const Body& body, std::span<ClipFrame> frames, std::span<const KeyedTouch> touches,
              const BallFlight& flight, std::optional<Vector3> stoppedAt);

} // namespace Motion
