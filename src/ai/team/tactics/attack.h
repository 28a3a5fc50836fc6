// The orders for the team that has the ball: its players keep onside, offer themselves to the ball's owner
// and make runs.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

// Pulls the team's formation targets back to the offside line, and its central defenders into their own half.
void TACTICS_holdOnside(const MatchTeam& team);
// Counts the players of both teams who are ahead of the ball, as the attacking team sees it.
void TACTICS_countBeyondBall(const MatchTeam& attackers);
// Sends the player to his slot, or to a free support point if his slot lies far behind the ball.
void TACTICS_supportPosition(const MatchPlayer& player);

// Finds up to three points in the gaps between the opponents around the owner, and sends team-mates there.
void TACTICS_assignSupportPoints(const MatchPlayer& owner);

// Sends the team-mate for whom a through ball is on behind the defence.
void TACTICS_startThroughBallRun(const MatchPlayer& owner);
// Now and then sends a team-mate to a free place on the offside line, or into the box when a cross is on.
void TACTICS_startRun(const MatchPlayer& owner);
// Tells whether the owner has or will get the ball on a wing near the goal line, from where he can cross.
bool AI_canCloseDown(const MatchPlayer& owner);
