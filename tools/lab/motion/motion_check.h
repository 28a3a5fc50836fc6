// Looks whether moves are sound: feet, joints, weight, loops, mirror images, touches of the ball.
#pragma once

#include "lab/motion/motion_play.h"

namespace Lab
{

// A line each fault. A loop must end as it began.
std::vector<std::string> findFaults(MovePlayer& player, const Animation::Sequence& move, bool isLoop);
// The game picks turns and kicks of a runner by the way they lead and the foot that he is on.
std::vector<std::string> findMissingFeet(const Animation::SequenceBank& bank);
// How far a standing foot slides at most, in metres, at speeds and directions between a group's loops.
float slideBetweenLoops(MovePlayer& player, const Animation::MoveGroup& group);

} // namespace Lab
