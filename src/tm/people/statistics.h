// Updates the database's statistics, cards and injuries of players and teams after every match.
//
// For each finished match the order is: serveSuspensions() for both teams, updatePlayerStats() for everybody
// on the team sheets, updateTeamStats(). The first match of a player or team creates its row.
#pragma once

#include "tm/people/reports.h"

namespace TM
{

void updatePlayerStats(const MatchPlayerReport& report);
void updateTeamStats(const MatchTeamReport& report);
void recordManOfTheMatch(const MatchPlayerReport& report);

int averageMatchRating(int playerId, int rating); // returns the average including this match's rating
int averagePossession(int teamId, int possession);

// Called after a team's match: players who were suspended for it may play again. Must be called before the
// cards of this match are added, since those count for the next one.
void serveSuspensions(int teamId);

void deleteAllStatistics(); // called when the championship's final tournament begins
void deleteTeamStatistics(int teamId);

} // namespace TM
