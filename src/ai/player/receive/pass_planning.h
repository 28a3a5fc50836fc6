// Plans a pass together with its reception, at the moment when the passer starts his kicking move: where the
// ball is met (at the receiver's feet or ahead of him), how long it flies, and the receiver's way there. The
// target and the flight time in the passer's plan are changed to suit.
//
// Angles are turns, times are frames, speeds are units per frame.
#pragma once

#include "ai/player/receive/control_move.h"

// The speed with which a receiver arrives at the spot where he will stand.
inline constexpr float kTrapArrivalSpeed = 2;

// `plan` is the passer's, with the kick and its touch frame.
void AI_planPassReception(MatchPlayer& passer, ReceivePlan& plan);

// Tells whether the player is free to drop what he does and go for a pass.
bool AI_canBeCalledToBall(const MatchPlayer& player);
// Returns the trap with which a standing player controls a ball at that height, straight ahead.
ControlMove AI_standingTrapFor(float height);

struct BallMeeting
{
    int frame; // of the match
    Vector3 point;
    float facing; // of the player who waits
};
// Makes a player in the reception task run to his spot, and stand there until the ball comes.
void AI_awaitBall(MatchPlayer& player, const Animation::NodeRef<Animation::TargetedMoveNode>& run,
                  const BallMeeting& meeting);

// Returns a random number from 0 to 1.
float AI_randomFraction();
