#include "match/control/restart_buttons.h"

#include "match/assist/kick_request.h"
#include "match/core/match.h"
#include "match/restarts/short_free_kick.h"

// Stand-in: waits for the task of a direct free kick's taker.
static void requestFreeKick(MatchPlayer&) {}

void ASSIST_takeRestart(MatchPlayer& player)
{
    MatchState& state = match().state;
    if (state.playState == PlayState::throwIn && match().ball.possessor == player)
        state.restartWaiting = false;
    if (player.task == Task::freeKickTaker)
        requestFreeKick(player);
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
    if (player.task == Task::freeKickTaker)
        requestFreeKick(player);
    else
        ASSIST_takeSetPieceKick(player);
}

void CONTROL_penaltyAimCallback(MatchPlayer& player, PenaltyAim aim)
{
    player.taskArguments = {std::int32_t(aim.x), std::int32_t(aim.y)};
    match().state.restartWaiting = false;
}

// Stand-in: waits for the wall.
void CONTROL_restartMateCallback(MatchPlayer&) {}

bool CONTROL_isChoosingReceiver(const MatchPlayer& player)
{
    constexpr int choosingStep = 2;
    return player.task == Task::setPieceReceiver && player.subState == choosingStep;
}

// Stand-in: waits for rehearsed set pieces.
void ASSIST_pickSetPieceReceiver(int) {}

// Stand-in: waits for the runs of rehearsed set pieces.
void ASSIST_faceRunDirection(MatchPlayer&) {}
