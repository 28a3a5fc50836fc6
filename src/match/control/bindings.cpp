#include "match/control/bindings.h"

#include "ai/player/keeper/distribution.h"
#include "ai/player/receive/kick_moves.h"
#include "match/assist/lob.h"
#include "match/assist/pass.h"
#include "match/assist/shot.h"
#include "match/ball/predict.h"
#include "match/control/button_actions.h"
#include "match/control/buttons.h"
#include "match/control/called_run.h"
#include "match/control/gauges.h"
#include "match/control/queries.h"
#include "match/control/restart_buttons.h"
#include "match/control/sniper_mode.h"
#include "match/control/waiting_press.h"
#include "match/core/movement.h"

namespace
{

using ButtonAction = void (*)(MatchPlayer&);

ButtonBinding onPress(ButtonAction action)
{
    return {.handler = CONTROL_buttonHandler, .action = action};
}

ButtonBinding tackles(ButtonAction action)
{
    return {.handler = CONTROL_tackleHandler, .action = action};
}

ButtonBinding kicks(ButtonAction action)
{
    return {.handler = CONTROL_kickHandler, .action = action};
}

ButtonBinding withGauge(ButtonAction action)
{
    return {.handler = POWERUP_gaugeHandler, .action = action};
}

ButtonBinding withShotGauge(ButtonAction action)
{
    return {.handler = POWERUP_shotGaugeHandler, .action = action};
}

void CONTROL_noAction(MatchPlayer&) {}

void passToFeet(MatchPlayer& player)
{
    ASSIST_chooseUserPassTarget(player, PassMode::plain);
}

bool isBallHighAndLoose()
{
    constexpr float high = 64;
    return !match().ball.possessor && BALL_getMaxHeight() > high;
}

// Tells whether the shot button clears. So it does under a high ball too far from the goal for a header at
// it: with a shot planned, the player would leave the header to his opponent.
bool clearsWithShotButton(const MatchPlayer& player)
{
    return PLAYER_isInOwnHalf(player) ||
           (isBallHighAndLoose() &&
            PLAYER_distanceTo(player, TEAM_attackedGoal(*player.team)) >= kFarthestVolley);
}

bool hasClassicLayout(const MatchPlayer& player)
{
    return player.controller->layout == PadLayout::classic;
}

// `gaugeModifier` is the button that turns the pass into one with a power gauge.
ButtonBinding bindPass(const MatchPlayer& player, PadAction gaugeModifier)
{
    if (hasClassicLayout(player) && CONTROL_isAction10Held(player))
        return kicks(ASSIST_smartPass);
    return CONTROL_isActionHeld(player, gaugeModifier) ? withGauge(ASSIST_groundPass) : kicks(passToFeet);
}

ButtonBinding bindCarriersShot(const MatchPlayer& player)
{
    if (clearsWithShotButton(player))
        return kicks(ASSIST_clearance);
    if (CONTROL_isAction10Held(player))
        return withGauge(ASSIST_chipShot);
    if (!hasClassicLayout(player) && CONTROL_isAction13Held(player))
        return onPress(ASSIST_firstTimeTouch);
    return withGauge(ASSIST_userShot);
}

ButtonBinding bindCarriersLob(const MatchPlayer& player)
{
    const bool classic = hasClassicLayout(player);
    if (CONTROL_isActionHeld(player, classic ? PadAction::L1 : PadAction::L2))
        return withGauge(ASSIST_userCrossB);
    return withGauge(CONTROL_isAction10Held(player) ? ASSIST_throughLob : ASSIST_userCross);
}

ButtonBinding bindCarriersTriangle(const MatchPlayer& player)
{
    const bool modified = CONTROL_isAction10Held(player);
    if (!hasClassicLayout(player))
        return modified ? withGauge(ASSIST_throughLob) : kicks(ASSIST_smartPass);
    if (isBallHighAndLoose())
        return {}; // he can't feint before the ball has come down
    return onPress(modified ? ASSIST_firstTimeTouch : ASSIST_firstTimeTouch2);
}

ButtonBinding CONTROL_bindBallCarrier(ButtonKey key, const MatchPlayer& player)
{
    const bool classic = hasClassicLayout(player);
    switch (key)
    {
    case ButtonKey::circle:
        return bindCarriersShot(player);
    case ButtonKey::cross:
        return bindPass(player, classic ? PadAction::L1 : PadAction::L2);
    case ButtonKey::square:
        return bindCarriersLob(player);
    case ButtonKey::triangle:
        return bindCarriersTriangle(player);
    case ButtonKey::L2:
        return {
            .handler = CONTROL_tapOrHoldHandler, .action = ASSIST_callForRun, .holdAction = CONTROL_noAction};
    default:
        return key == (classic ? ButtonKey::R2 : ButtonKey::L1) ? onPress(ASSIST_sniperModeAction)
                                                                : ButtonBinding{};
    }
}

// The player who will meet the ball decides whether the button shoots or only selects him.
ButtonBinding bindShotAtLooseBall(const MatchPlayer& player)
{
    const PlayerRef underBall = CONTROL_findLandingReceiver(player);
    return PLAYER_isInOwnHalf(underBall ? *underBall : player) ? onPress(ASSIST_switchToLandingReceiver)
                                                               : withShotGauge(ASSIST_userShotB);
}

ButtonBinding CONTROL_bindLooseBall(ButtonKey key, const MatchPlayer& player)
{
    const bool inFlight = match().ball.pathBase >= 1;
    if (key == ButtonKey::square)
        return inFlight ? withShotGauge(ASSIST_userCrossC) : tackles(ASSIST_userChallenge);
    return key == ButtonKey::circle && inFlight ? bindShotAtLooseBall(player) : ButtonBinding{};
}

// The high ball's button also slides. So it plays an opponents' high ball only if the press is meant for that
// (CONTROL_findSender), and does nothing if the person taps on for a slide, or can't have seen the kick yet.
bool meantHighBallHandler(ButtonState& button, bool down)
{
    return !button.sender || POWERUP_gaugeHandler(button, down);
}

// A defender who is about to cut the ball out may already play it on. While an opponents' ground pass is
// still out of his reach, though, the pass button changes the player, as it does whenever they have the ball.
ButtonBinding bindIntercepting(ButtonKey key, const MatchPlayer& player)
{
    if (key == ButtonKey::circle)
        return clearsWithShotButton(player) ? kicks(ASSIST_clearance) : withGauge(ASSIST_userShot);
    if (key == ButtonKey::square && isBallHighAndLoose())
        return {.handler = meantHighBallHandler, .action = ASSIST_userCross};
    if (key != ButtonKey::cross)
        return {};
    const bool isOutOfReach = CONTROL_isBallJustPlayed(player) || ASSIST_isTooFarFromBall(player);
    return isOutOfReach && !isBallHighAndLoose() ? onPress(ASSIST_switchPlayer)
                                                 : bindPass(player, PadAction::L1);
}

ButtonBinding CONTROL_bindDefending(ButtonKey key, const MatchPlayer& player)
{
    if (player.task == Task::receiveBall)
        return bindIntercepting(key, player);
    if (key == ButtonKey::cross)
        return onPress(ASSIST_switchPlayer);
    if (isBallHighAndLoose())
        return {};
    if (key == ButtonKey::square)
        return tackles(ASSIST_userChallenge);
    return key == ButtonKey::circle ? tackles(ASSIST_userTackle) : ButtonBinding{};
}

ButtonBinding CONTROL_bindSupporting(ButtonKey key, const MatchPlayer& player)
{
    switch (key)
    {
    case ButtonKey::square:
        return withShotGauge(ASSIST_userCrossC);
    case ButtonKey::cross:
        return onPress(ASSIST_switchPlayer);
    case ButtonKey::circle:
        return bindShotAtLooseBall(player);
    case ButtonKey::L2:
        return {.handler = CONTROL_callHandler, .action = ASSIST_callForRun};
    default:
        return {};
    }
}

// The contexts in which a button always does the same.
struct FixedBinding
{
    ControlContext context;
    ButtonKey key;
    ButtonBinding binding;
};

template<int receiver>
void pickReceiver(MatchPlayer&)
{
    ASSIST_pickSetPieceReceiver(receiver);
}

ButtonBinding findFixedBinding(ControlContext context, ButtonKey key)
{
    using enum ControlContext;
    using enum ButtonKey;
    static constexpr ButtonHandler press = CONTROL_buttonHandler, gauge = POWERUP_gaugeHandler,
                                   thrown = CONTROL_throwHandler, wall = CONTROL_wallHandler;
    static constexpr FixedBinding kBindings[] = {
        {restartTaker, square, {thrown, ASSIST_takeRestart}},
        {restartTaker, cross, {thrown, ASSIST_takeRestart}},
        {restartTaker, circle, {thrown, ASSIST_takeRestart}},
        {shortFreeKick, square, {gauge, ASSIST_takeSetPieceKick}},
        {shortFreeKick, cross, {gauge, ASSIST_takeSetPieceLob}},
        {shortFreeKick, circle, {gauge, ASSIST_takeFreeKick}},
        {penalty,
         circle,
         {.handler = POWERUP_penaltyGaugeHandler, .aimedAction = CONTROL_penaltyAimCallback}},
        {restartMate, cross, {press, ASSIST_switchPlayer}},
        {restartMate, triangle, {wall, CONTROL_restartMateCallback}},
        {restartMate, circle, {wall, CONTROL_restartMateCallback}},
        {restartMate, square, {wall, CONTROL_restartMateCallback}},
        {keeperWithBall, cross, {thrown, GOALIE_throwOrRoll}},
        {keeperWithBall, triangle, {press, GOALIE_juggleStart}},
        {keeperWithBall, circle, {thrown, GOALIE_punt}},
        {receiverChoice, circle, {press, pickReceiver<0>}},
        {receiverChoice, square, {press, pickReceiver<1>}},
        {receiverChoice, triangle, {press, pickReceiver<2>}},
        {setPlay, circle, {press, ASSIST_faceRunDirection}},
        {setPlay, square, {press, ASSIST_faceRunDirection}},
        {setPlay, cross, {press, ASSIST_faceRunDirection}}};
    for (const FixedBinding& fixed : kBindings)
        if (fixed.context == context && fixed.key == key)
            return fixed.binding;
    return {};
}

} // namespace

ButtonBinding CONTROL_dispatchBinding(ControlContext context, ButtonKey key, MatchPlayer& player)
{
    switch (context)
    {
    case ControlContext::ballCarrier:
        return CONTROL_bindBallCarrier(key, player);
    case ControlContext::looseBall:
        return CONTROL_bindLooseBall(key, player);
    case ControlContext::defending:
        return CONTROL_bindDefending(key, player);
    case ControlContext::supporting:
        return CONTROL_bindSupporting(key, player);
    default:
        return findFixedBinding(context, key);
    }
}
