// Processes a match that has ended. When the menus open again, the result is entered into the season, the
// database's statistics and the profiles of the people who played. match().statistics keeps the match's own
// figures until the next match begins.
#pragma once

#include "match/rules/shootout.h"
#include "tm/people/reports.h"

#include <array>

namespace TM
{

// The side whose user has left the match early (0 home, 1 away); set by the menu. In a competition this side
// loses 0-2.
inline int exitSide = 0;

void returnFromMatch(); // called when the menus open after a match
// Adds the result of a friendly to the profiles when it is over and played again, since no menus open in
// between.
void recordBeforePlayingAgain();

// The functions below read the match that has just ended.
constexpr int kDraw = -1;
int matchWinner(); // 0, 1 or kDraw; includes a shoot-out
MatchTeamReport teamMatchReport(int side, int winner,
                                const std::array<int, 2>& goals = RULES_getGoalsInPlay());
// Returns how many minutes the player was on the pitch. `place` is his place in the team sheet.
int minutesPlayed(int side, int place);

void addToProfiles(int side, const MatchTeamReport& report);

} // namespace TM
