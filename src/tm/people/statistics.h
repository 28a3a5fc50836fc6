// The database's statistics, cards and injuries of players and teams, brought up to date after every match.
//
// For each finished match, in this order: serveSuspensions for both teams, updatePlayerStats for everybody on
// the sheets, updateTeamStats. A player's or a team's first match creates its row.
#pragma once

#include "tm/people/reports.h"

namespace TM
{

void updatePlayerStats(const MatchPlayerReport& report);
void updateTeamStats(const MatchTeamReport& report);
void recordManOfTheMatch(const MatchPlayerReport& report);

int averageMatchRating(int playerId, int rating); // with this match's
int averagePossession(int teamId, int possession);

// The team has played a match: who was suspended for it may play again. A card of this match counts for the
// next, so call it before the match's own cards are added.
void serveSuspensions(int teamId);

void deleteAllStatistics(); // when the championship's final tournament begins
void deleteTeamStatistics(int teamId);

} // namespace TM
