// Prepares a match when the player leaves the menus: these steps decide the teams, the ground and the rules,
// and write them where the match reads them: the team sheets, MATCH_setup and the settings OPTIONS/….
//
// For a friendly, the menus set HOME_TEAM, AWAY_TEAM and STADIUM, and clear FE_inFrontEnd. A line-up or
// tactics for this match only are written directly into the team sheets: call buildTeamSheets() first, and
// these steps don't fill the sheets again. If people choose other teams afterwards,
// TEAMSHEET_store().sheetsBuilt must be cleared. results.h handles the end of the match.
#pragma once

namespace TM
{

// Called when the player leaves the menus, after CompetitionControl::start. Returns false if the competition
// has no match that can be played now, for example because a side of the next one has fewer than eleven
// players.
bool startCompetitionFromFrontEnd();
// The last result of startCompetitionFromFrontEnd(); if it is false, the menus return.
inline bool matchIsReady = true;

// Lets the match ask about its competition. Called when the match is entered.
void fillMatchHooks();

// Fills the team sheets, unless the menus have already filled them for these teams.
void setMatchTeams(int home, int away);

// Must be called when the language has changed: the captions and screens of a match have copies of its teams'
// and its competition's names.
void translateMatchNames();

// True while STADIUM holds the ground of a competition match's home side. STADIUM was -1 before, which it
// becomes again after the match.
inline bool playsOnHomeGround = false;

} // namespace TM
