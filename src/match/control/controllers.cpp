#include "match/control/controllers.h"

#include "ai/player/keeper/keeper_state.h"
#include "geom2d/measure.h"
#include "match/control/button_actions.h"
#include "match/control/buttons.h"
#include "match/control/context.h"
#include "match/control/control_state.h"
#include "match/control/gauges.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/core/actors.h"
#include "match/core/search.h"
#include "match/core/setup.h"
#include "system/settings.h"

void CONTROL_readPadStyle()
{
    match().controllers.fill({}); // each pad's layout comes with its input
    CONTROL_shareLines();
    match().control.snapAngle = MATCHMATH_degreesToTurns(VAR_getfloat("DIGITAL_SNAPTOANGLE"));
    match().control.stopThreshold = VAR_getint("PAD_STOP_THRESHOLD");
}

void CONTROL_shareLines()
{
    auto& controllers = match().controllers;
    for (std::size_t i = 0; i < controllers.size(); i++)
        controllers[i].lockedGroups = MATCH_setup.lockedGroups[i];
    if (VAR_getint("COMODE_TEST"))
    {
        controllers[0].lockGroup(PositionGroup::defence);
        controllers[0].lockGroup(PositionGroup::attack);
        controllers[1].lockGroup(PositionGroup::midfield);
    }
    for (const MatchTeam& team : match().teams)
        for (std::size_t group = 0; group < kPositionGroups; group++)
        {
            const auto isOnTeam = [&](const MatchController& controller)
            { return controller.player && controller.player->team == team; };
            const auto hasLine = [&](const MatchController& controller)
            { return isOnTeam(controller) && !controller.lockedGroups[group]; };
            if (std::ranges::any_of(controllers, hasLine))
                continue;
            for (MatchController& controller : controllers)
                if (isOnTeam(controller))
                    controller.lockedGroups[group] = false;
        }
}

void CONTROL_latchPadBits(MatchController& controller)
{
    const MatchController before = std::exchange(controller, {.player = controller.player,
                                                              .lockedGroups = controller.lockedGroups,
                                                              .layout = controller.layout,
                                                              .snapshots = controller.snapshots,
                                                              .current = controller.current});
    for (std::size_t i = 0; i < before.buttons.entries.size(); i++)
    {
        controller.buttons.entries[i].wasDown = before.buttons.entries[i].wasDown;
        controller.buttons.entries[i].closedMenu = before.buttons.entries[i].closedMenu;
    }
    POWERUP_resetTeamGauges();
}

static void CONTROL_updateFlick(MatchController& controller)
{
    constexpr float flickMagnitude = 0.5f;
    if (controller.context != ControlContext::ballCarrier || controller.layout != PadLayout::flickStick)
        return;
    const std::optional<StickPolar> stick = CONTROL_getSecondStickPolar(controller);
    if (!stick || stick->magnitude <= flickMagnitude)
        return;
    // The flick reads the run direction, so the second stick stands in for it during the call.
    CONTROL_forceDirection(controller, stick->angle, 1);
    ASSIST_stickFlick(*controller.player);
    controller.forcedEndFrame = 0;
}

static void CONTROL_updateController(MatchController& controller)
{
    CONTROL_hideMenuPresses(controller);
    CONTROL_updateStick(controller);
    ASSIST_updateControlContext(*controller.player);
    CONTROL_updateFlick(controller);
    CONTROL_processButtons(controller);
}

void CONTROL_updateAll()
{
    for (KeeperState& keeper : match().keepers)
        keeper.humanPositionRequest = nullptr;
    for (MatchController& controller : match().controllers)
        if (controller.player)
            CONTROL_updateController(controller);
}

ControllerRef CONTROL_getTeamController(const MatchTeam& team, int n)
{
    if (team.humanControllers <= 0)
        return nullptr;
    int toSkip = n % team.humanControllers;
    for (const MatchController& controller : match().controllers)
        if (controller.player && controller.player->team == team && toSkip-- == 0)
            return controller;
    return nullptr;
}

void CONTROL_switchToTeamController(MatchPlayer& player, int n)
{
    if (const ControllerRef controller = CONTROL_getTeamController(*player.team, n))
        CONTROL_transferControl(*controller, player);
}

void CONTROL_giveToNearestForRestart()
{
    const Vector3 ball = match().ball.position;
    for (MatchController& controller : match().controllers)
    {
        const PlayerRef player = controller.player;
        if (!player)
            continue;
        const NearestPlayer mate = TEAM_findNearestPlayer(player->team->index, ball,
                                                          {.position = kKeeperPosition, .controlled = true});
        const bool mayStay = !player->isKeeper() && !(player->flags & (kPlayerUnavailable | kPlayerExcluded));
        if (mate && (!mayStay || mate.distance < MATCHMATH_planarDistance(PLAYER_getPosition(*player), ball)))
            CONTROL_transferControl(controller, *mate.player);
    }
}
