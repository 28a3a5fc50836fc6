// The way back from a match. As the front end is entered, the result goes where it belongs: into the season,
// the database's statistics and the profiles of the people who played. What the match itself knows of it,
// match().statistics, stays until the next match begins.
#pragma once

#include "match/rules/shootout.h"
#include "tm/people/reports.h"

#include <array>

namespace TM
{

// The side whose user has given the match up (0 home, 1 away), set by the menu that leaves it. In a
// competition that side loses 0-2.
inline int exitSide = 0;

void returnFromMatch(); // runs as the front end is entered after a match

// These read the match that has just ended.
constexpr int kDraw = -1;
int matchWinner(); // 0, 1 or kDraw; a shoot-out counts
MatchTeamReport teamMatchReport(int side, int winner,
                                const std::array<int, 2>& goals = RULES_getGoalsInPlay());
// Returns how many minutes the player was on the pitch, by his place in the team sheet.
int minutesPlayed(int side, int place);

void addToProfiles(int side, const MatchTeamReport& report);

} // namespace TM
