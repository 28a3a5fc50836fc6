#include "match/rules/period_end.h"

#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/control/handover.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/search.h"
#include "match/officials/referee.h"
#include "match/officials/referee_movement.h"
#include "match/officials/signals.h"
#include "match/rules/clock.h"
#include "match/rules/result.h"
#include "match/rules/state.h"
#include "system/settings.h"

static bool RULES_isTackleInProgress()
{
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            if (player->task == Task::tackleContact || player->task == Task::injuryStoppage)
                return true;
    return false;
}

// The farther forward the possessor is, the longer he may have had the ball before the referee blows.
static bool isAttackOn(const MatchPlayer& possessor)
{
    constexpr int framesInOwnThird = 50, framesInOwnHalf = 100, framesInOtherHalf = 400;
    const int frames = match().state.possessionFrames, ownEnd = possessor.team->defendedEnd;
    const Vector3 position = PLAYER_getPosition(possessor);
    if (FIELD_isInAnyPenaltyArea(position))
        return true;
    if (FIELD_getThird(ownEnd, position.z) == Third::defensive)
        return frames < framesInOwnThird;
    return frames < (FIELD_isInHalf(ownEnd, position.z) ? framesInOwnHalf : framesInOtherHalf);
}

// Shortly after a restart, the kind of restart alone decides whether the whistle is held.
static std::optional<bool> isHeldAfterRestart()
{
    constexpr int setPieceFrames = 500;
    constexpr int harmlessFrom = 50, harmlessUntil = 150; // frames after a throw-in or a goal kick
    const MatchState& state = match().state;
    const int frames = state.clock.frame - state.playStateFrame;
    const PlayState restart = state.previousPlayState;
    if (frames < setPieceFrames && (restart == PlayState::cornerKick || restart == PlayState::penaltyKick ||
                                    restart == PlayState::freeKick))
        return true;
    if (frames > harmlessFrom && frames < harmlessUntil &&
        (restart == PlayState::throwIn || restart == PlayState::goalKick) &&
        FIELD_getThird(0, match().ball.position.z) == Third::middle)
        return false;
    return {};
}

// Returns a limit in clock seconds, shortened in proportion for a period of less than four minutes, or else
// the whistle could be held for as long as the period itself.
static int limitForPeriod(int seconds)
{
    constexpr int fullLimitFrom = 240; // clock seconds
    return std::min(seconds, seconds * match().state.clock.periodLength / fullLimitFrom);
}

// Tells whether an attack, a tackle or a ball in flight holds the whistle back. The longer the period has
// overrun, the fewer of these do.
static bool isHeldByPlay()
{
    constexpr int alwaysPlayedSeconds = 10, idleBallFrames = 250, freshKickFrames = 30, kickOffFrames = 150;
    constexpr float midfield = 1200, awayFromCentre = 960;
    const MatchState& state = match().state;
    const BallState& ball = match().ball;
    const int overtime = state.clock.periodTime - state.clock.periodLength;
    const int patience = std::max(state.clock.periodTime / 12, limitForPeriod(60)); // clock seconds
    if (overtime <= limitForPeriod(alwaysPlayedSeconds))
        return true;
    if (ball.pathBase > idleBallFrames || overtime >= 2 * patience)
        return false;
    if (ball.ballFlags & kBallControlled || (!ball.possessor && ball.pathBase < freshKickFrames))
        return true;
    if (overtime >= patience && std::fabs(ball.position.z) < midfield)
        return false;
    const bool justKickedOff = state.previousPlayState == PlayState::kickOff &&
                               state.clock.frame - state.playStateFrame < kickOffFrames;
    if (RULES_isTackleInProgress() || justKickedOff || ball.ballFlags & kBallInOtherGoal ||
        BALL_isFirstPathMarkValid() || BALL_isSecondPathMarkValid())
        return true;
    if (ball.possessor)
        return isAttackOn(*ball.possessor);
    return !BALL_getNextOf(ball.path.bounces) || std::fabs(ball.position.z) >= awayFromCentre;
}

static bool endsWithoutDelay()
{
    return match().state.practiceMode == PracticeMode::timed || VAR_getint("OPTIONS/CLOCK") == 1 ||
           RULES_isTeamOut(0) || RULES_isTeamOut(1);
}

static bool RULES_isPeriodEndHeld()
{
    if (endsWithoutDelay())
        return false;
    if (match().state.playState != PlayState::open ||
        match().referee.behaviour == RefereeBehaviour::watchAdvantage)
        return true;
    if (const auto held = isHeldAfterRestart())
        return *held;
    return !VAR_getint("NO_EXTRA_TIME") && isHeldByPlay();
}

static int nextKickOffTeam()
{
    const MatchState& state = match().state;
    if (state.isPractice())
        return match().teams[0].playerCount == 0;
    return state.periods[std::min(state.nextPeriod, kPeriods - 1)].kickOffTeam;
}

static void RULES_processEndHalf()
{
    MatchState& state = match().state;
    RULES_setMatchResult(RULES_decidePeriodOutcome());
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            PLAYER_recoverAtBreak(*player);
    state.clock.flags |= kClockStopped;
    state.flags |= kMatchRefereeBusy;
    RULES_stopPlay(nextKickOffTeam(), PlayState::stoppage);
    match().referee.phase = RulesPhase::periodEnded;
    REFEREE_setBehaviour(RefereeBehaviour::whistlePeriodEnd);
}

void RULES_onTimeUp()
{
    const bool open = match().state.playState == PlayState::open;
    RefereeState& referee = match().referee;
    // A ball that went out after all is restarted first: its presentation is already under way.
    referee.periodEndNoted = referee.periodEndNoted && open;
    if (!referee.periodEndNoted)
    {
        if (RULES_isPeriodEndHeld())
            return;
        referee.periodEndNoted = true;
        const bool matchOver = RULES_decidePeriodOutcome().kind == ResultKind::matchOver;
        EVENT_post(GameEvent::timeIsUp, SignalEvent{REFEREE_getPosition(), matchOver});
    }
    const bool aboutToGoOut = open && BALL_predictPositionEx(1, Extend::yes).flags & kPathOut;
    if (!aboutToGoOut || endsWithoutDelay())
        RULES_processEndHalf();
}

static void RULES_releaseHeldBall(MatchPlayer& keeper)
{
    if (!BALL_isPossessor(keeper) || !(match().ball.ballFlags & kBallControlled))
        return;
    BALL_clearPossessor(keeper);
    if (ACTOR_of(keeper).isPlayingSequence())
        ACTOR_of(keeper).returnToLocomotion();
    const PlayerRef mate = TEAM_findNearestPlayer(keeper.team->index, match().state.marker.point,
                                                  {.position = kKeeperPosition, .controlled = true});
    if (keeper.controller && mate)
        CONTROL_transferControl(*keeper.controller, *mate);
}

void RULES_releaseKeepersBall()
{
    for (const int team : {0, 1})
        if (const PlayerRef keeper = TEAM_getGoalkeeper(team))
            RULES_releaseHeldBall(*keeper);
}

void RULES_prepareKickOff()
{
    RULES_releaseKeepersBall();
    REFEREE_setRestartTarget(match().state.endState);
    RULES_setPlayState(nextKickOffTeam(), match().state.endState);
}

void RULES_resetForMatch()
{
    MatchState& state = match().state;
    state.restartKind = PlayState::stoppage;
    state.flags |= kMatchRefereeBusy;
    state.resultKind = ResultKind::matchOver;
    state.endState = PlayState::fullTimeLevel;
    state.resultTeam = kNeitherTeam;
    state.clock.flags |= kClockStoppage | kClockStopped | kClockResultFinal;
    EVENT_post(GameEvent::wonOtherwise);
    RULES_prepareKickOff();
    state.clock.flags |= kClockPeriodOver;
}
