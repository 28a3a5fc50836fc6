// What the handlers of the season's screens share: names and scores as their replies give them.
#pragma once

#include "gui/screens/teams/team_texts.h"
#include "shell/requests/handlers.h"
#include "tm/season/season.h"

namespace GUI
{

// The name in the present language; "TBD" for a side that is not known yet.
System::VornString FE_seasonTeamName(int teamId, TeamNameForm form);

// The goals by which a played fixture is shown: the winner of a shoot-out has one more.
std::array<int, 2> FE_shownScore(const TM::Fixture& fixture);

// A shoot-out's result such as "(3:1)", for the screens that show it beside the score in play; empty without
// one.
std::string FE_shootoutText(const TM::Fixture& fixture);

System::VornString FE_dateText(const TM::SeasonDate& date); // such as "16/10/2002"

bool FE_isUserTeam(int teamId); // of the running competition

// The championship's final, or the last stage of another competition; null without one.
const TM::SeasonGroup* FE_lastStage(const TM::Season& season);
// Returns 0 or less, or Season::kNoChampionYet, while nobody has won.
int FE_championOf(TM::Season& season);

} // namespace GUI
