// Inverse kinematics for the arms: hands that meet the ball, hold a place on the body or prop it up.
// Places are metres in the axes of the frame's root.
#pragma once

#include "forge/motion/figure.h"

namespace Motion
{

inline constexpr float kPalmFromWrist = 0.08f, kFingertipsFromWrist = 0.17f;

// Returns the middle of the palm's skin.
Vector3 palmOf(const Placement& placement, int side);

// Bends shoulder and elbow so that the wrist is there, or as near as the arm's length allows. The elbow stays
// on the side where the frame has it.
void moveWrist(const Body& body, ClipFrame& frame, int side, Vector3 wrist);

// Brings the palm to a place and, when a direction is given, turns it that way as far as a wrist can. The
// share (0 to 1) blends from the frame's own arm to the result.
void movePalm(const Body& body, ClipFrame& frame, int side, Vector3 place, std::optional<Vector3> facing,
              float share);

} // namespace Motion
