// A human calls a team-mate to run towards the opponents' goal line. Task::runToPoint then carries the run
// out.
#pragma once

#include "match/core/player.h"

// Chooses the runner and his target, and sends him. A second call to the same runner sends him out to the
// touch line, a third deep into his own region of the pitch.
void ASSIST_callForRun(MatchPlayer& player);
// Sends the player to his `runTarget`, unless a human steers him or he is hurt.
void ASSIST_startCalledRun(MatchPlayer& runner);
// Returns the team-mate outside the penalty area who is nearest to the defensive line at this z, but more
// than five yards from it.
PlayerRef ASSIST_pickRunnerByLine(const MatchPlayer& player, float line);
