// Motions in the making: poses in a row and the steps between them. They can be cut, slowed, turned and
// joined; at the end feet are put where they stand and the whole becomes the frames of a clip.
#pragma once

#include "forge/motion/gait.h"
#include "forge/motion/keys.h"

namespace Motion
{

struct Moment
{
    ClipFrame pose; // without the root
    // To the next moment: metres as seen from where he looks now, turns to the left.
    Vector3 step;
    float turn = 0;
    std::array<bool, 2> down = {};  // which foot stands
    std::array<bool, 2> plays = {}; // which one meets the ball
};
using Track = std::vector<Moment>;

// The clock says which of the keys' frames each frame of the track shows; `far` lengthens the way.
Track trackOf(const Body& body, const KeyedMotion& keys, std::span<const CurvePoint> clock, float far);
Track trackOf(const Body& body, const Stride& stride, float phase, int frames);
// Faster or slower until it reaches the other speed.
Track trackUntil(const Body& body, Stride stride, float speed, float phase, int frames);
// How far the phase gets meanwhile.
float phasesUntil(Stride stride, float speed, int frames);

// The phase at which the stride looks most like the track from this moment on.
float phaseLike(const Body& body, const Stride& stride, const Track& track, int moment);

// The last `over` moments of one are mixed with the first ones of the other.
Track joined(const Track& first, const Track& second, int over);
// The legs and the way of the one, from the hips up the other.
Track above(const Track& legs, const Track& body);
// Turned by so many degrees on the way between two moments.
void turnBetween(Track& track, int from, int to, float degrees);
// Leans the back so many degrees to the right at a moment, and less and less towards both ends.
void leanAround(Track& track, int moment, float degrees);
Track mirrored(const Body& body, const Track& track);

// From 0, 0 along +z. Feet that are down stay where they are.
std::vector<ClipFrame> framesOf(const Body& body, const Track& track);

} // namespace Motion
