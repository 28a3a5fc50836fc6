// From the database to the pitch: the line-ups of the next match.
#pragma once

namespace TM
{

// Fills both team sheets and the players' skills for a match between two teams of the database. Who is
// injured or suspended is replaced first, in the database too.
void buildTeamSheets(int homeTeamId, int awayTeamId);
int matchdaySquadSize(); // players that a sheet takes: 16, 18 or 22

} // namespace TM
