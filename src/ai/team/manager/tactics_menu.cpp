#include "ai/team/manager/tactics_menu.h"

#include "ai/team/manager/manager.h"
#include "ai/team/messages.h"
#include "ai/team/tactics/state.h"
#include "match/control/controllers.h"
#include "match/control/handover.h"
#include "match/control/queries.h"
#include "match/core/match.h"

namespace
{

template<class Choice>
Choice stepChoice(Choice choice, int step, Choice first, Choice last)
{
    return Choice(std::clamp(int(choice) + step, int(first), int(last)));
}

// Returns the step that the stick asks for: 1 for up or right, which raise the value or go on to the next
// row, -1 for down or left. Only the moment in which it leaves the centre counts.
int readMenuStep(const MatchPlayer& player, StickAxis axis, int& previous)
{
    const int value = CONTROL_getActionAxis(player, axis);
    return std::exchange(previous, value) == 0 ? value : 0;
}

// Changes the row's setting, and returns it as the display counts it, from 1 to 3.
int stepRow(TeamPlan& plan, TacticsMenu::Row row, int step)
{
    switch (row)
    {
    case TacticsMenu::Row::style:
        plan.style = stepChoice(plan.style, step, PlayStyle::longBall, PlayStyle::wings);
        return int(plan.style) + 1;
    case TacticsMenu::Row::defence:
        plan.defenceSetting =
            stepChoice(plan.defenceSetting, step, DefenceSetting::standOff, DefenceSetting::press);
        return int(plan.defenceSetting) + 1;
    default:
        plan.mentality = stepChoice(plan.mentality, step, Mentality::contain, Mentality::attack);
        return int(plan.mentality);
    }
}

void runTacticsMenu(const MatchPlayer& player)
{
    constexpr int shownFrames = 10;
    const int team = player.team->index;
    TacticsMenu& menu = match().tactics.manager.menus[team];
    menu.row = stepChoice(menu.row, readMenuStep(player, StickAxis::horizontal, menu.rowAxis),
                          TacticsMenu::Row::style, TacticsMenu::Row::mentality);
    const int step = readMenuStep(player, StickAxis::vertical, menu.valueAxis);
    if (!CONTROL_isRestartActionPressed(player))
        return;
    const int value = stepRow(match().tactics.plans[team], menu.row, step);
    const AiMessageType message =
        player.team->defendedEnd == 1 ? AiMessageType::tacticsMenu1 : AiMessageType::tacticsMenu2;
    const PlayerRef addressee = AIMSG_addresseeOf(*player.team);
    AIMSG_cancel(addressee, message);
    AIMSG_post(addressee, shownFrames, message, float(menu.row) + 1, float(value));
    TEAMMGR_writePlanToSheet(team);
}

void readSheet(int team)
{
    TeamPlan& plan = match().tactics.plans[team];
    plan.defenceSetting = TEAMMGR_sheetDefence(team);
    plan.style = TEAMMGR_sheetStyle(team);
    plan.mentality = TEAMMGR_sheetMentality(team);
}

// A new play style brings a formation of its own. With a new mentality the team keeps its formation, and only
// takes it up farther forward or back.
void followPlan(int team, const TeamPlan& before)
{
    const TeamPlan& plan = match().tactics.plans[team];
    if (plan.style != before.style)
        TEAMMGR_reapplyFormation(team);
    else if (plan.mentality != before.mentality)
        TEAMMGR_applyFormation(plan.formationStyle, plan.mentality, team);
}

// Of several people on a side, returns the one who holds the menu's buttons, or the first one.
PlayerRef findMenuUser(const MatchTeam& team)
{
    for (int person = 0; person < team.humanControllers; person++)
        if (const PlayerRef player = CONTROL_getTeamController(team, person)->player;
            CONTROL_isRestartActionPressed(*player))
            return player;
    return CONTROL_findControlledPlayer(team.index);
}

} // namespace

void TEAMMGR_followSheet(int team)
{
    const TeamPlan before = match().tactics.plans[team];
    readSheet(team);
    followPlan(team, before);
}

void TEAMMGR_updateHumanTeam(int team)
{
    const TeamPlan before = match().tactics.plans[team];
    readSheet(team);
    if (const PlayerRef player = findMenuUser(match().teams[team]))
        runTacticsMenu(*player);
    followPlan(team, before);
}
