// The way into a match. When the front end is left, these steps settle who plays, on which ground and by
// which rules, and write it where the match reads it: the team sheets, MATCH_setup and the settings
// OPTIONS/….
//
// For a friendly the menus set HOME_TEAM, AWAY_TEAM and STADIUM, and clear FE_inFrontEnd. Line-up and tactics
// that hold for this match alone go straight into the team sheets: call buildTeamSheets first, and the steps
// here leave the sheets as they are. Whoever lets people choose other teams afterwards clears
// TEAMSHEET_store().sheetsBuilt. The way back is results.h.
#pragma once

namespace TM
{

// Runs as the front end is left, after CompetitionControl::start. False when the competition has no match
// that can be played now: a side of the next one has fewer than eleven men, for example.
bool startCompetitionFromFrontEnd();
inline bool matchIsReady = true; // what it has answered; without a match the menus come back

// Fills the team sheets, unless the menus have done so for these teams.
void setMatchTeams(int home, int away);

// Competitions are played on the home side's ground when STADIUM is -1, and set it back afterwards.
inline bool playsOnHomeGround = false;

} // namespace TM
