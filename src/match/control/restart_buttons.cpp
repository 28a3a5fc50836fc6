#include "match/control/restart_buttons.h"

#include "ai/player/set_piece/set_pieces.h"
#include "match/assist/kick_request.h"
#include "match/control/aim.h"
#include "match/control/restart_aim.h"
#include "match/core/match.h"
#include "match/restarts/short_free_kick.h"

bool CONTROL_throwHandler(ButtonState& button, bool)
{
    MatchPlayer& player = *button.player;
    if (button.heldFrames < kLateStickFrames && player.task != Task::freeKickTaker)
    {
        if (player.controller)
            CONTROL_holdAim(*player.controller);
        return false;
    }
    button.binding.action(player);
    return true;
}

bool CONTROL_wallHandler(ButtonState& button, bool)
{
    if (SETPIECE_isWallStepping())
        return false;
    button.binding.action(*button.player);
    return true;
}

void ASSIST_takeRestart(MatchPlayer& player)
{
    MatchState& state = match().state;
    if (state.playState == PlayState::throwIn && match().ball.possessor == player)
        state.restartWaiting = false;
    if (player.task == Task::freeKickTaker)
        SETPIECE_pressFreeKickButton(player);
}

void ASSIST_takeSetPieceKick(MatchPlayer& player)
{
    SETPIECE_aimPoint(player, ASSIST_gaugePower(player));
}

void ASSIST_takeSetPieceLob(MatchPlayer& player)
{
    SETPIECE_lobAimPoint(player, ASSIST_gaugePower(player));
}

void ASSIST_takeFreeKick(MatchPlayer& player)
{
    constexpr float softest = 0.33f; // the nearest opponent would head a softer free kick away
    if (player.task == Task::freeKickTaker)
        return SETPIECE_pressFreeKickButton(player);
    const float power = ASSIST_gaugePower(player);
    SETPIECE_aimPoint(player,
                      match().state.playState == PlayState::freeKick ? std::max(power, softest) : power);
}

void CONTROL_penaltyAimCallback(MatchPlayer& player, PenaltyAim aim)
{
    player.taskArguments = {std::int32_t(aim.x), std::int32_t(aim.y)};
    match().state.restartWaiting = false;
}

void CONTROL_restartMateCallback(MatchPlayer& player)
{
    if (player.task == Task::setPiecePhase)
        SETPIECE_wallAction(WallAction::jump, player);
}

bool CONTROL_isChoosingReceiver(const MatchPlayer& player)
{
    return player.task == Task::setPieceReceiver && SETPIECE_isChoosingReceiver();
}

void ASSIST_pickSetPieceReceiver(int index)
{
    SETPIECE_pickKickReceiver(index);
}

void ASSIST_faceRunDirection(MatchPlayer& player)
{
    SETPIECE_requestFinish(player, CONTROL_getAimHeading(player.controller));
}
