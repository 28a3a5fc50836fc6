#include "match/rules/awards.h"

#include "ai/player/keeper/save_log.h"
#include "match/ball/predict.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/play_state.h"
#include "match/core/team_state.h"
#include "match/officials/referee.h"
#include "match/officials/signals.h"
#include "match/rules/clock.h"
#include "match/rules/goals.h"
#include "match/rules/practice.h"
#include "match/rules/state.h"

// A kick does not make its kicker the possessor, so a touch after the last change of possession comes first.
static PlayerRef findLastTouch()
{
    const BallState& ball = match().ball;
    if (ball.possessor)
        return ball.possessor;
    if (ball.lastKicker && (ball.path.launchFrame >= ball.possessionChangeFrame || !ball.previousPossessor))
        return ball.lastKicker;
    return ball.previousPossessor ? ball.previousPossessor
                                  : match().teams[match().state.restartTeam].players[0];
}

static bool isPractisedWithoutOpponents()
{
    const MatchState& state = match().state;
    return PRACTICE_isOpenPlay(state.practiceMode) && state.practiceComputerPlayers == 0;
}

// A keeper who is alone takes no goal kicks, and gives away no corners: a miss becomes a throw-in.
static void turnMissIntoThrowIn(int keepersEnd)
{
    const PitchModel& pitch = match().pitch;
    Vector3& out = match().ball.outPoint;
    const bool wide =
        std::fabs(out.x) > PitchModel::kGoalMouthHalfWidth || out.y > PitchModel::kCrossbarHeight;
    if (wide && FIELD_isInHalf(keepersEnd, out.z) && std::fabs(out.z) > pitch.halfLength)
        out = {std::copysign(pitch.halfWidth, out.x), 0, pitch.goalLineZ[keepersEnd] / 2};
}

static bool crossedTouchLine(Vector3 out)
{
    return std::fabs(out.x) - match().pitch.halfWidth > std::fabs(out.z) - match().pitch.halfLength;
}

static void postAward(GameEvent event, AwardKind kind, int team)
{
    if (match().state.playState == PlayState::open)
        EVENT_post(GameEvent::outInOpenPlay);
    EVENT_post(event, AwardEvent{.kind = kind, .team = team});
}

static void reportMissedShot(int attackers)
{
    const BallState& ball = match().ball;
    const float wide = std::fabs(ball.outPoint.x);
    const PlayerRef shooter = ball.lastKicker ? ball.lastKicker : ball.previousPossessor;
    if (BALL_isSecondPathMarkValid() || wide > PitchModel::kGoalAreaHalfWidth || !shooter ||
        (shooter->team->index != attackers && !match().referee.shootout))
        return;
    constexpr float unitsPerFoot = 16;
    EVENT_post(GameEvent::shotMissed,
               ShotMissedEvent{int((wide - PitchModel::kGoalMouthHalfWidth) / unitsPerFoot),
                               int((ball.outPoint.y - PitchModel::kCrossbarHeight) / unitsPerFoot)});
}

// No goal can be scored straight from a throw-in, and no own goal straight from a free kick.
static bool isGoalDisallowed(const MatchPlayer& lastTouch, int attackers)
{
    const MatchState& state = match().state;
    if (state.previousPlayState == PlayState::throwIn && state.lastRestartTaker == lastTouch)
    {
        EVENT_post(GameEvent::throwInIntoGoal, AwardEvent{.team = lastTouch.team->opponent->index});
        return true;
    }
    return state.previousPlayState == PlayState::freeKick && state.marker.taker == lastTouch &&
           lastTouch.team->index != attackers;
}

static void judgeOverGoalLine(const MatchPlayer& lastTouch)
{
    const BallState& ball = match().ball;
    const int attackers =
        match().referee.shootout ? match().shootout.kickingTeam : int(TEAM_isInTeam0Half(ball.position.z));
    if (ball.ballFlags & kBallOutFromNet && !isGoalDisallowed(lastTouch, attackers))
        return RULES_judgeGoal(attackers);
    GOALIE_logStoppage();
    reportMissedShot(attackers);
    const int awarded = lastTouch.team->opponent->index;
    if (awarded == attackers)
        postAward(GameEvent::outForCorner, AwardKind::corner, awarded);
    else
        postAward(GameEvent::outForGoalKick, AwardKind::goalKick, awarded);
}

void RULES_judgeBallOut()
{
    const PracticeMode practice = match().state.practiceMode;
    if (PRACTICE_isCorner(practice))
        return RULES_setUpPracticeCorner(true);
    if (PRACTICE_isFreeKick(practice))
        return RULES_setUpPracticeFreeKick(true);
    PlayerRef lastTouch = findLastTouch();
    if (isPractisedWithoutOpponents())
    {
        lastTouch = RULES_practiceTeam().opponent->players[0];
        turnMissIntoThrowIn(lastTouch->team->defendedEnd);
    }
    if (crossedTouchLine(match().ball.outPoint))
        postAward(GameEvent::outForThrowIn, AwardKind::throwIn, lastTouch->team->opponent->index);
    else
        judgeOverGoalLine(*lastTouch);
}

static void stopPlayFor(int team, PlayState restart)
{
    RULES_stopPlay(team, restart);
    REFEREE_setBehaviour(RefereeBehaviour::waitAfterAward);
}

void RULES_awardThrowIn(int team)
{
    EVENT_post(GameEvent::throwInSignal, SignalEvent{REFEREE_getPosition()});
    stopPlayFor(team, PlayState::throwIn);
    EVENT_post(GameEvent::throwInAwarded);
}

void RULES_awardCorner(int team)
{
    const BallState& ball = match().ball;
    EVENT_post(GameEvent::cornerSignal, SignalEvent{ball.position});
    match().statistics.teams[team].corners++;
    const bool fromRight = ball.outPoint.x * ball.outPoint.z < 0;
    match().state.marker.taker = TEAM_findRoleTaker(team, fromRight ? Taker::rightCorner : Taker::leftCorner);
    stopPlayFor(team, PlayState::cornerKick);
    EVENT_post(MATCH_hooks.highlights.followsHighlight(team) ? GameEvent::cornerAfterHighlight
                                                             : GameEvent::cornerAwarded);
    EVENT_post(team == 0 ? GameEvent::cornerForTeam0 : GameEvent::cornerForTeam1);
}

void RULES_awardGoalKick(int team)
{
    constexpr float nearPost = 64, nearBar = 48;
    const Vector3 out = match().ball.outPoint;
    match().statistics.teams[team].goalKicks++;
    stopPlayFor(team, PlayState::goalKick);
    const bool nearMiss = std::fabs(out.x) <= PitchModel::kGoalMouthHalfWidth + nearPost &&
                          out.y <= PitchModel::kCrossbarHeight + nearBar && !match().state.isPractice();
    EVENT_post(nearMiss ? GameEvent::goalKickAfterNearMiss : GameEvent::goalKickAwarded);
    EVENT_post(GameEvent::goalKickSignal, SignalEvent{REFEREE_getPosition()});
}
