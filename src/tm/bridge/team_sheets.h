// Fills the team sheets of the next match from the database.
#pragma once

namespace TM
{

// Fills both team sheets and the players' skills for a match between two teams of the database. Injured and
// suspended players are replaced first, in the database, too.
void buildTeamSheets(int homeTeamId, int awayTeamId);
void nameTeams();        // writes their names into both team sheets, in the present language
int matchdaySquadSize(); // number of players on a team sheet: 16, 18 or 22

} // namespace TM
