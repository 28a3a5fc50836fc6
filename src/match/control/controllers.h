// The match's 20 controllers as a whole: their set-up, their step, and finding those of a team.
#pragma once

#include "match/control/controller.h"

// Resets all controllers and reads their settings, at match entry.
void CONTROL_readPadStyle();
// Gives each controller the lines (defence, midfield, attack) that it has in a match played side by side. A
// line that nobody on a team has is open to everybody there, so whoever has lost his partner leads the whole
// team. Call it after every change of sides.
void CONTROL_shareLines();
// Prepares a controller that has just joined or left a side: no running action, empty gauges.
// What is held down counts as held since before.
void CONTROL_latchPadBits(MatchController& controller);

// Reads the stick and runs the buttons of every controller that steers a player. First in the match step.
void CONTROL_updateAll();

// Returns the team's n-th controller, counting round and round; none for a team without humans.
ControllerRef CONTROL_getTeamController(const MatchTeam& team, int n);
void CONTROL_switchToTeamController(MatchPlayer& player, int n);
// Moves each controller to the free outfield team-mate nearest to the ball, when a restart is set up.
void CONTROL_giveToNearestForRestart();
