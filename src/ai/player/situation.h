// Small questions about the ball and the players' roles that several tasks ask.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

// Returns where a pass in flight will be met, or else the ball's position.
Vector3 AI_ballTargetPoint();
// Returns the player who has the ball or, while it is loose, who had it last.
PlayerRef AI_lastPossessor();

bool AI_isCentralDefender(const MatchPlayer& player);
// Tells whether the player will meet the ball on a wing near the opponents' goal line, in open play.
bool AI_isInWideAttackZone(const MatchPlayer& player);

// Returns the team's first player who is in that task.
PlayerRef TEAM_findPlayerInTask(const MatchTeam& team, Task task);
inline PlayerRef AI_firstJostlingPlayer(const MatchTeam& team)
{
    return TEAM_findPlayerInTask(team, Task::jostleTest);
}
