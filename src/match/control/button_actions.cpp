#include "match/control/button_actions.h"

#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/receive_plan.h"
#include "ai/player/tackle/shield.h"
#include "ai/player/tackle/slide.h"
#include "ai/player/tackle/table_tackle.h"
#include "ai/player/tackle/tackling.h"
#include "match/ball/predict.h"
#include "match/control/control_state.h"
#include "match/control/handover.h"
#include "match/control/queries.h"
#include "match/control/stick.h"
#include "match/control/stick_run.h"
#include "match/core/movement.h"
#include "match/core/search.h"

static bool mayPlayTrick(const MatchPlayer& player)
{
    return !match().control.sniper.active && !(player.flags & kPlayerUnavailable);
}

static void playTrick(MatchPlayer& player, FeintId kind)
{
    const std::optional<float> direction = CONTROL_getRunDirection(player.controller);
    if (!direction || !mayPlayTrick(player))
        return;
    if (player.task == Task::receiveBall)
        AI_requestDribbleTurn(player, *direction, true, kind);
    else if (AI_isShieldHolder(player))
        AI_shieldTurnFromStick(player);
}

void ASSIST_firstTimeTouch(MatchPlayer& player)
{
    playTrick(player, FeintId::fakeShotLeft);
}

void ASSIST_firstTimeTouch2(MatchPlayer& player)
{
    playTrick(player, FeintId::none);
}

void ASSIST_stickFlick(MatchPlayer& player)
{
    if (CONTROL_isAction10Held(player) || !mayPlayTrick(player))
        return;
    const float direction = CONTROL_getRunDirection(player.controller).value_or(PLAYER_getFacing(player));
    AI_requestDribbleTurn(player, MATCHMATH_wrapTurn(direction + 0.5f));
}

static bool isFreeToTackle(const MatchPlayer& player)
{
    Animation::VORNActor& actor = ACTOR_of(player);
    const Animation::NodeKind move = actor.currentNode().getKind();
    return AI_keeperInPossession(player) && player.task != Task::tackleJostle &&
           player.task != Task::injuredDown && player.task != Task::tacklerFall &&
           (move == Animation::NodeKind::moveGroup || move == Animation::NodeKind::jostle ||
            actor.isIdling());
}

void ASSIST_userChallenge(MatchPlayer& player)
{
    if (isFreeToTackle(player) && FIELD_isOnPitch(PLAYER_getPosition(player)))
        AI_startTackleAttempt(player, TackleAttempt::slide);
}

void ASSIST_userTackle(MatchPlayer& player)
{
    constexpr float reach = 240;
    // The challenger of a shielding player reads the button in his own task.
    if (match().state.playState != PlayState::open || player.task == Task::shield ||
        !isFreeToTackle(player) || PLAYER_distanceTo(player, match().ball.position) > reach)
        return;
    const PlayerRef holder = match().ball.controlPlayer;
    const bool isShielded = holder && holder->task == Task::shield;
    if (!holder || holder->team == player.team || isShielded || !AI_canTackle(player, holder))
        AI_resolveTackle(player);
}

void ASSIST_switchPlayer(MatchPlayer& player)
{
    const MatchState& state = match().state;
    if (state.playState == PlayState::open || state.marker.taker != player)
        CONTROL_pickNextPlayer(player);
}

PlayerRef CONTROL_findLandingReceiver(const MatchPlayer& player)
{
    constexpr float highBall = 96;
    const BallState& ball = match().ball;
    // The path is worked out over several frames. Before it comes down, the landing point is the kicker's
    // place.
    const bool comesDown = ball.path.marks[PathMark::firstBounce] >= 0;
    if (ball.possessor == player || BALL_getMaxHeight() <= highBall || !comesDown)
        return nullptr;
    return TEAM_findNearestPlayer(player.team->index, ball.landingPoint);
}

void ASSIST_switchToLandingReceiver(MatchPlayer& player)
{
    if (const PlayerRef receiver = CONTROL_findLandingReceiver(player);
        player.controller && receiver && !receiver->controller)
        CONTROL_transferControl(*player.controller, *receiver);
}
