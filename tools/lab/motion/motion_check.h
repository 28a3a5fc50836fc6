// Looks whether moves are sound: feet, joints, the ground, weight, loops, ends, mirror images and touches of
// the ball.
#pragma once

#include "lab/motion/motion_play.h"

namespace Lab
{

// Returns the distance in metres from the skin of a ball with this centre to the nearest part of the body.
float gapToBall(const BodyShot& shot, Vector3 ball);
// A line each fault. A loop must end as it began.
std::vector<std::string> findFaults(MovePlayer& player, const Animation::Sequence& move, bool isLoop);
// How far the body that a set by height mixes is from the ball at most, and at which height in units. Returns
// nothing for a set that does not meet the ball.
struct SetMiss
{
    float metres = 0, height = 0;
};
std::optional<SetMiss> worstMissOfSet(MovePlayer& player, const Animation::SpeedSet& set);
// The game picks turns and kicks of a runner by the way they lead and the foot that he is on.
std::vector<std::string> findMissingFeet(const Animation::SequenceBank& bank);
// How far a standing foot slides at most, in metres, at speeds and directions between a group's loops.
float slideBetweenLoops(MovePlayer& player, const Animation::MoveGroup& group);

// Returns the distance in metres from the skin of a ball with this centre to the nearest part of the body.
float gapToBall(const BodyShot& shot, Vector3 ball);

} // namespace Lab
