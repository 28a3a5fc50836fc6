// Small questions that all of the goalkeeper's tasks ask. Several work in the team frame, in which his own
// goal line lies at +z whichever end he defends.
#pragma once

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/keeper/keeper_tuning.h"
#include "match/core/movement.h"

inline KeeperState& GOALIE_stateOf(const MatchPlayer& keeper)
{
    return match().keepers[keeper.team->index];
}

// Converts a point or a direction between the pitch and the team frame, either way.
inline Vector3 GOALIE_toTeamFrame(const MatchPlayer& keeper, Vector3 point)
{
    return keeper.team->defendedEnd == 1 ? point : Vector3{-point.x, point.y, -point.z};
}
inline Vector3 GOALIE_goalCentre(const MatchPlayer& keeper)
{
    return match().pitch.goalCentres[keeper.team->defendedEnd];
}
// Returns the heading from his goal to the other one.
inline float GOALIE_upfieldHeading(const MatchPlayer& keeper)
{
    return keeper.team->defendedEnd == 0 ? 0 : 0.5f;
}

bool GOALIE_inGoalBox(int end, Vector3 point, GoalBox box);
// Tells whether the other player is nearer to the centre of the goal line than the keeper.
bool GOALIE_isBeaten(const MatchPlayer& keeper, const MatchPlayer& other);
// Tells whether the ball is in play: in open play, or after the kick in a shoot-out.
bool GOALIE_isBallInPlay();
// Tells whether a penalty is about to be taken, in the match or in a shoot-out.
bool GOALIE_isFacingPenalty();
// Tells whether a team-mate has passed the ball to him, so that he may not use his hands.
bool GOALIE_isBackPass(const MatchPlayer& keeper);
// Tells whether a ball at this point may be handled, with room to carry it a little farther.
bool GOALIE_isWellInsideArea(const MatchPlayer& keeper, Vector3 point);
// Returns the frames until that event of the ball's path; nothing if it is past or not foreseen.
std::optional<int> GOALIE_framesUntil(PathMark mark);

// Records the direction in which he steps in this frame.
void GOALIE_noteStepDirection(const MatchPlayer& keeper, StepDirection direction);
// Returns that direction once it has lasted for more than 7 frames, and StepDirection::standing until then.
StepDirection GOALIE_stepDirection(const MatchPlayer& keeper);
