// The penalty shoot-out: who kicks when, and when it is decided. Each team takes five kicks, then one at a
// time until one leads. The kicks themselves are played by the penalty tasks; match().shootout holds the
// state.
#pragma once

#include <array>
#include <span>

void RULES_startPenaltyShootout();

// Takes the order of a team's kickers from the menu, as places in its team sheet, and starts the shoot-out
// again. Returns false, and changes nothing, if the team or a place is out of range or a place occurs twice.
bool RULES_setShootoutKickers(int team, std::span<const int> sheetPlaces);

// Returns both teams' goals without the one that the winner of a shoot-out gets on top.
std::array<int, 2> RULES_getGoalsInPlay();

// Runs one step of RefereeBehaviour::watchShootoutKick, which calls a miss once the ball cannot go in any
// more.
void REFEREE_watchShootoutKick();

// Each records the kick, and then prepares the next one or ends the match.
void RULES_shootoutMissed();
void RULES_shootoutScored();
