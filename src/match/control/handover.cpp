#include "match/control/handover.h"

#include "geom2d/measure.h"
#include "match/control/buttons.h"
#include "match/control/controllers.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "match/core/match.h"
#include "match/core/search.h"
#include "system/settings.h"

static void release(MatchController& controller)
{
    if (!controller.player)
        return;
    controller.player->team->humanControllers--;
    controller.player->controller = nullptr;
    controller.player = nullptr;
}

static void attach(MatchController& controller, MatchPlayer& player)
{
    controller.player = player;
    player.controller = controller;
    player.team->humanControllers++;
}

static void moveActions(MatchController& controller, RunningActions actions)
{
    for (ButtonState& button : controller.buttons.entries)
    {
        button.player = controller.player;
        if (actions == RunningActions::abandon && !CONTROL_outlastsHandOver(button, *controller.player))
            CONTROL_resetButton(controller, button.key);
    }
}

void CONTROL_transferControl(MatchController& controller, MatchPlayer& to, RunningActions actions)
{
    const PlayerRef from = controller.player;
    if (!from || from == to || from->team != to.team)
        return;
    std::swap(from->controller, to.controller);
    std::swap(from->runDirection, to.runDirection);
    for (MatchPlayer* const player : {&*from, &to})
        if (player->controller)
        {
            player->controller->player = *player;
            player->controller->moveFrame = match().state.clock.frame;
            player->controller->movedByTactics = false;
            moveActions(*player->controller, actions);
        }
}

void CONTROL_assignController(int number, int side)
{
    if (number < 0 || number >= int(match().controllers.size()))
        return;
    MatchController& controller = match().controllers[number];
    MatchState& state = match().state;
    state.flags |= kMatchControllersChanged;
    if (controller.player && controller.player->team->index == side)
        return;
    if (state.activeController == controller)
        state.activeController = nullptr;
    release(controller);
    if (side == 0 || side == 1)
        if (const PlayerRef player = CONTROL_findHandOverTarget(side))
            attach(controller, *player);
    CONTROL_latchPadBits(controller);
}

// The weaker the computer's team plays, the more the people's team is helped.
static ControlMode counterpartOf(ControlMode computer)
{
    if (computer == ControlMode::even)
        return ControlMode::even;
    return computer == ControlMode::strong ? ControlMode::weak : ControlMode::strong;
}

void CONTROL_reassignAll(int number)
{
    MatchTeam& team = match().teams[number];
    const bool human = team.humanControllers > 0, opponentsHuman = team.opponent->humanControllers > 0;
    const auto option = ControlMode(VAR_getint("OPTIONS/DIFFICULTY_LEVEL"));
    if (human == opponentsHuman)
        team.controlMode = team.opponent->controlMode = ControlMode::even;
    else if (opponentsHuman)
        team.controlMode = option;
    else
        team.controlMode = counterpartOf(option);
    for (const PlayerRef player : team.onPitch())
        PLAYER_applyTopSpeed(*player);
}

PlayerRef CONTROL_findControlledPlayer(int team)
{
    for (const PlayerRef player : match().teams[team].onPitch())
        if (player->controller)
            return player;
    return nullptr;
}

bool CONTROL_takeControlFromFarthest(MatchPlayer& player, PlayerRef excluded)
{
    if (player.controller || player.team->humanControllers == 0)
        return false;
    ControllerRef farthest;
    float most = -1;
    for (const PlayerRef mate : player.team->onPitch())
    {
        if (!mate->controller || mate == excluded || !mate->controller->mayTake(player.positionCode))
            continue;
        const float distance =
            MATCHMATH_octagonalDistance(PLAYER_getPosition(*mate), PLAYER_getPosition(player));
        if (distance > most)
        {
            most = distance;
            farthest = mate->controller;
        }
    }
    if (farthest)
        CONTROL_transferControl(*farthest, player);
    return bool(farthest);
}

void CONTROL_giveControlToPlayer(MatchPlayer& player)
{
    if (player.controller)
        return;
    const ControllerRef active = match().state.activeController;
    if (active && active->player && active->player->team == player.team)
        CONTROL_transferControl(*active, player);
    else
        CONTROL_takeControlFromFarthest(player, nullptr);
}

// How much farther a player seems when he would have to turn back to the ball, by 1/64 turn.
static constexpr std::array<float, 33> kTurnWeights = {
    7500,  7521,  7583,  7688,  7838,  8034,  8280,  8580,  8937,  9356,  9843,
    10401, 11036, 11749, 12542, 13415, 14361, 15375, 16444, 17555, 18689, 19829,
    20954, 22044, 23079, 24040, 24909, 25672, 26315, 26827, 27199, 27424, 27500};

PlayerRef CONTROL_findSwitchTarget(int number, int excludedPosition)
{
    const MatchTeam& team = match().teams[number];
    const Vector3 ball = match().ball.position;
    const float fromGoal = MATCHMATH_heading(match().pitch.goalCentres[team.defendedEnd], ball);
    PlayerRef best;
    float lowest = 1e9f;
    for (const PlayerRef player : team.onPitch())
    {
        if (player->flags & (kPlayerUnavailable | kPlayerExcluded) || player->controller ||
            player->isKeeper() || player->positionCode == excludedPosition)
            continue;
        const Vector3 position = PLAYER_getPosition(*player);
        const float distance = MATCHMATH_planarDistance(position, ball);
        const float turn = MATCHMATH_absWrapTurn(MATCHMATH_heading(position, ball) - fromGoal);
        const float score = kTurnWeights[std::size_t(turn * 64)] *
                            (std::min(distance, 160.0f) * 0.3f + std::max(distance - 160, 0.0f));
        if (score < lowest)
        {
            lowest = score;
            best = player;
        }
    }
    return best;
}

PlayerRef CONTROL_findSwitchTargetOrNearest(int team, int excludedPosition)
{
    const PlayerRef target = CONTROL_findSwitchTarget(team, excludedPosition);
    return target ? target
                  : TEAM_findNearestPlayer(team, match().ball.position,
                                           {.position = kKeeperPosition, .controlled = true})
                        .player;
}

PlayerRef CONTROL_findHandOverTarget(int team)
{
    const Vector3 ball = match().ball.position;
    const PlayerRef outfield =
        TEAM_findNearestPlayer(team, ball, {.position = kKeeperPosition, .controlled = true});
    return outfield ? outfield : TEAM_findNearestPlayer(team, ball, {.controlled = true}).player;
}
