#include "match/control/context.h"

#include "ai/player/keeper/keeper_state.h"
#include "match/assist/kick_request.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/control/buttons.h"
#include "match/control/queries.h"
#include "match/control/restart_buttons.h"
#include "match/control/stick_run.h"
#include "match/core/movement.h"

namespace
{

bool isPenaltyTaker(const MatchPlayer& player)
{
    return player.task == Task::penaltyKick || player.task == Task::shootoutKick;
}

// The calls of the last frame have been cleared, so the first controller that asks is recorded.
void noteCallForKeeper(const MatchPlayer& player)
{
    const PlayerRef holder = match().ball.possessor;
    ControllerRef& caller = match().keepers[player.team->index].humanPositionRequest;
    if (!caller && (!holder || holder->team != player.team) &&
        CONTROL_isActionHeld(player, PadAction::triangle))
        caller = player.controller;
}

void notePreferredReceiver(const MatchPlayer& player)
{
    match().state.preferredReceiver =
        PLAYER_pickTeammateByBearing(player, ASSIST_wantedDirection(player), BearingSearch::shortPass);
}

// In a shoot-out only the kicker's buttons work.
bool waitsInShootout(const MatchPlayer& player)
{
    const PlayerRef holder = match().ball.possessor;
    return match().state.clock.kind == PeriodKind::shootout && !isPenaltyTaker(player) &&
           (!holder || (holder->isKeeper() && !isPenaltyTaker(*holder)));
}

// The kick-off and the keeper's dive at a penalty read the pad themselves.
bool areButtonsOff(const MatchPlayer& player)
{
    const MatchState& state = match().state;
    const bool penalty =
        state.playState == PlayState::penaltyKick || state.playState == PlayState::shootoutKick;
    return state.playState == PlayState::beforePeriod || state.playState == PlayState::afterGoal ||
           state.playState == PlayState::foulCalled || state.flags & kMatchHalted ||
           player.task == Task::kickOff || player.task == Task::kickOffPartner ||
           (penalty && player.isKeeper() && player.team->index != state.restartTeam);
}

ControlContext contextAtStoppage(const MatchPlayer& player)
{
    const MatchState& state = match().state;
    const PlayerRef holder = match().ball.possessor;
    if (state.marker.taker != player || !state.restartWaiting || !holder || holder->team != player.team)
        return ControlContext::restartMate;
    return player.task == Task::shortFreeKick ? ControlContext::shortFreeKick : ControlContext::restartTaker;
}

// Just after his own kick a player's buttons are off, except in the penalty area, where a rebound may come.
ControlContext contextOffTheBall(const MatchPlayer& player)
{
    constexpr int afterKickFrames = 21;
    const BallState& ball = match().ball;
    const bool justKicked = ball.lastKicker == player && ball.pathBase < afterKickFrames;
    return !justKicked || FIELD_isInPenaltyArea(PLAYER_getPosition(player), 1 - player.team->defendedEnd)
               ? ControlContext::supporting
               : ControlContext::none;
}

// A tackle that comes a moment too late must not turn into a kick at the loose ball.
bool hasOpponentJustKickedNearby(const MatchPlayer& player)
{
    constexpr int recentFrames = 30;
    constexpr float nearby = 384;
    const BallState& ball = match().ball;
    const PlayerRef previous = ball.previousPossessor;
    return previous && previous->team != player.team && !previous->isKeeper() &&
           ball.pathBase < recentFrames && ball.lastKicker &&
           MATCHMATH_octagonalDistance(PLAYER_getPosition(player), PLAYER_getPosition(*ball.lastKicker)) <
               nearby;
}

ControlContext contextAtLooseBall(const MatchPlayer& player)
{
    constexpr float highBall = 76;
    if (hasOpponentJustKickedNearby(player))
        return ControlContext::defending;
    if (BALL_getMaxHeight() >= highBall)
        return ControlContext::looseBall;
    if (player.team->designatedReceiver != player && match().state.lastTouch != player)
        return contextOffTheBall(player);
    notePreferredReceiver(player);
    return ControlContext::supporting;
}

ControlContext contextInOpenPlay(const MatchPlayer& player)
{
    const BallState& ball = match().ball;
    if (ball.possessor == player && player.isKeeper() && match().keepers[player.team->index].ballInHands)
        return ControlContext::keeperWithBall;
    // An opponent often seems to be first at the ball for a moment between two touches of a dribbler.
    const bool isOnBall = BALL_isPossessorOrControl(player);
    if (!ball.controlPlayer && !isOnBall)
        return contextAtLooseBall(player);
    if (!isOnBall && !CONTROL_awaitsPass(player))
        return ball.controlPlayer->team == player.team ? contextOffTheBall(player)
                                                       : ControlContext::defending;
    notePreferredReceiver(player);
    return ControlContext::ballCarrier;
}

} // namespace

ControlContext ASSIST_chooseControlContext(const MatchPlayer& player)
{
    const MatchState& state = match().state;
    if (waitsInShootout(player))
        return ControlContext::none;
    if (state.playState == PlayState::open)
        noteCallForKeeper(player);
    if (CONTROL_isChoosingReceiver(player))
        return ControlContext::receiverChoice;
    if (player.task == Task::setPlayRun)
        return ControlContext::setPlay;
    if (areButtonsOff(player))
        return ControlContext::none;
    if (isPenaltyTaker(player))
        return state.restartWaiting ? ControlContext::penalty : ControlContext::none;
    return state.playState == PlayState::open ? contextInOpenPlay(player) : contextAtStoppage(player);
}

void ASSIST_updateControlContext(MatchPlayer& player)
{
    if (!player.controller)
        return;
    MatchController& controller = *player.controller;
    const ControlContext to = ASSIST_chooseControlContext(player);
    const ControlContext from = std::exchange(controller.context, to);
    if (from == to || from == ControlContext::none || to == ControlContext::none)
        return;
    for (const ButtonState& button : controller.buttons.entries)
        if (!CONTROL_outlastsContext(button, from, to))
            CONTROL_resetButton(controller, button.key);
}
