/*
 * Runs a tie of two matches between the same teams. The object holds the teams only until startTie
 * hands them to the competition; after that, the progress is read from settings such as
 * FRIENDLY_MODE and OPTIONS/LEG. After a match, isSecondLegDue decides whether to go on, and if it
 * returns true, prepareSecondLeg has to run before the next match.
 */
#include "tm/modes/home_and_away.h"

#include "gui/screens/match_set_up/controller_sides.h"
#include "gui/team_sheet/team_info.h"
#include "input/sides.h"
#include "match/pitch/conditions.h"
#include "save/profiles.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/bridge/team_sheets.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/modes/friendly_mode.h"
#include "tm/people/lookups.h"

namespace TM
{

HomeAndAway& HomeAndAway::get()
{
    static HomeAndAway tie;
    return tie;
}

void HomeAndAway::destroy()
{
    get() = {};
}

void HomeAndAway::setTeams(int home, int away)
{
    m_home = home;
    m_away = away;
}

// Lives in the settings and not in this object, so destroy doesn't reset it.
void HomeAndAway::setAwayGoalRule(bool counts)
{
    VAR_setint("OPTIONS/AWAY_GOAL_RULE", counts);
}

bool HomeAndAway::startTie()
{
    const std::array teams{m_home, m_away};
    CompetitionControl& control = CompetitionControl::get();
    control.setMode("tournament");
    TeamSelect::get().setGroup(0, kTournamentKey, teams);
    return control.start(kTournamentKey, teams);
}

bool HomeAndAway::isSecondLegDue()
{
    if (friendlyMode() != MatchMode::twoLegs || BE_exitReason == ExitReason::none)
        return false;
    constexpr int firstLeg = 0, secondLeg = 1;
    const int leg = VAR_getint("OPTIONS/LEG");
    // Covers a finished second leg and a tie that was given up in either leg. Only
    // prepareSecondLeg exchanges the sides, so they are flipped back only if the second leg had
    // begun.
    if (BE_exitReason != ExitReason::matchOver || leg == secondLeg)
    {
        setFriendlyMode(MatchMode::ordinary);
        if (leg == secondLeg)
            FE_flipSides(); // back to where people have chosen to be
        return false;
    }
    return leg == firstLeg;
}

void HomeAndAway::prepareSecondLeg()
{
    // Both values are read before either is written; otherwise one team would end up on both
    // sides.
    const int home = VAR_getint("AWAY_TEAM"), away = VAR_getint("HOME_TEAM");
    VAR_setint("HOME_TEAM", home);
    VAR_setint("AWAY_TEAM", away);
    VAR_setint("STADIUM", TMFE_homeStadiumOfTeam(home));
    VAR_setint("LIGHTING", int(Lighting::sun));
    VAR_setint("OPTIONS/WEATHER", int(Weather::dry));
    INPUTSYS_swapsides();
    FE_flipSides();
    // Turns side 0 into 1 and 1 into 0. Profiles without a side are left out, since the
    // subtraction would change their marker.
    for (GUI::UserProfile& profile : GUI::ProfileManager::Get().Profiles())
        if (profile.controllerSide != GUI::UserProfile::kNoSide)
            profile.controllerSide = 1 - profile.controllerSide;
    VAR_setint("OPTIONS/SUSPENSIONS", 1);

    // What people have changed for the tie also counts in this leg, but must not get into the squads. So the
    // database holds it only until the team sheets are built.
    GUI::FE_storeTeamsOfMatch();
    buildTeamSheets(home, away);
    GUI::FE_restoreTeams();
}

} // namespace TM
