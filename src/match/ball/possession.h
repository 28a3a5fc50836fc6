// Possession of the ball. At most one player is the possessor; the rules, tactics, statistics and commentary
// react when that changes. Also places the ball at rest.
#pragma once

#include "match/core/player.h"

enum class Touch
{
    plain,
    controlled
};
void BALL_setPossessor(MatchPlayer& player, Touch touch);
// Does nothing unless the player is the possessor. With `dropTeamFlags`, neither team counts as in possession
// afterwards, unless the player was the last to kick the ball.
void BALL_clearPossessor(MatchPlayer& player, bool dropTeamFlags = false);

int BALL_getPossessingTeam();  // kNeitherTeam for a loose ball
int BALL_getControllingTeam(); // for a loose ball, the team of BallState::controlPlayer
bool BALL_isPossessor(PlayerRef player);
bool BALL_isPossessorOrControl(PlayerRef player);
bool BALL_isInKeepersHands();

inline constexpr int kDeflectedByFoot = 30, kDeflectedByGoalFrame = 64;
void BALL_setDeflection(int kind); // also saves the flags of the deflected kick

enum class KeepHolder : bool
{
    no,
    yes
};
void BALL_reset(Vector3 point, KeepHolder keep); // puts the ball at rest at the point
void BALL_placeForPeriod();

// Makes a goalkeeper who has the ball in his hands play it with his feet.
void AITASK_takePossession(MatchPlayer& player);
