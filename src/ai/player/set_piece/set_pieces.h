// Rehearsed set plays: who takes a corner or a free kick near the goal, and who helps him.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

// Tells whether a rehearsed set play is being set up or played.
bool SETPIECE_isActive();
// Tells whether a player is on his run to finish a set play, so that nobody else is sent after the ball.
bool SETPIECE_anyFinishingRun();
void SETPIECE_startCorner(MatchTeam& team);
// A rehearsed play for the ball's spot; false when there is none.
bool SETPIECE_startFreeKick(MatchTeam& team, MatchPlayer& taker);
// Returns the receiver that the taker of a set play has chosen, if any. The camera turns towards him.
PlayerRef SETPIECE_receiverTarget();
// Returns the text ids of the four set plays that a person can choose from at the coming restart; -1 for
// none.
std::array<int, 4> SETPIECE_offeredPlayTexts();
