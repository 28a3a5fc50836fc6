// Line-ups in the database, before a match: who may play, who starts, who sits on the bench. The competition
// and the team management call these and then build the team sheets from the result.
#pragma once

// Tells whether the player is neither injured nor suspended.
bool LINEUP_isPlayerAvailable(int playerId);
int LINEUP_countAvailableOutfield(int teamId);

// Gives the outfield starters the positions of the team's formation, each near the one that he prefers.
void LINEUP_loadPositionsByFormation(int teamId);
// Replaces starters who may not play, first from the bench and then from the reserves, and fills the bench.
void LINEUP_buildAutomaticLineup(int teamId);
// Gives the free places on the bench to reserves who may not play yet.
void LINEUP_completeBench(int teamId);
// Of two players with the same number, the first gets the next free one.
void LINEUP_makeJerseyNumbersUnique(int teamId);
