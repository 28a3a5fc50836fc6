// Who has the ball: the one possessor, whose gains and losses the rules, the tactics, the statistics and the
// commentary hang on. And the ball put at rest somewhere.
#pragma once

#include "match/core/player.h"

enum class Touch
{
    plain,
    controlled
};
void BALL_setPossessor(MatchPlayer& player, Touch touch);
// Changes nothing unless he has it. With `dropTeamFlags` neither team counts as in possession, unless he was
// the last kicker.
void BALL_clearPossessor(MatchPlayer& player, bool dropTeamFlags = false);

int BALL_getPossessingTeam();  // kNeitherTeam for a loose ball
int BALL_getControllingTeam(); // of the last who had it, when it is loose
bool BALL_isPossessor(PlayerRef player);
bool BALL_isPossessorOrControl(PlayerRef player);
bool BALL_isInKeepersHands();

inline constexpr int kDeflectedByGoalFrame = 64;
void BALL_setDeflection(int kind); // and remembers the kick that was deflected

enum class KeepHolder : bool
{
    no,
    yes
};
void BALL_reset(Vector3 point, KeepHolder keep); // at rest there
void BALL_placeForPeriod();

void AITASK_takePossession(MatchPlayer& player); // a keeper's ball comes from his hands to his feet
