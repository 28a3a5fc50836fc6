#include "match/rules/dispatch.h"

#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/substitutions.h"
#include "match/officials/foul_call.h"
#include "match/officials/referee.h"
#include "match/rules/awards.h"
#include "match/rules/clock.h"
#include "match/rules/fouls.h"
#include "match/rules/goals.h"
#include "match/rules/offside.h"
#include "match/rules/offside_call.h"
#include "match/rules/period_end.h"
#include "match/rules/result.h"
#include "match/rules/shootout.h"
#include "match/rules/state.h"
#include "system/settings.h"

static bool isBallInPlay()
{
    const PlayState play = match().state.playState;
    return play == PlayState::open || play == PlayState::shootoutKickInPlay;
}

static bool isOutOfPlayAward(GameEvent event)
{
    return event == GameEvent::outForGoalKick || event == GameEvent::outForCorner ||
           event == GameEvent::outForThrowIn;
}

static void onShootoutEvent(GameEvent event)
{
    if (match().shootout.decided)
        return;
    if (event == GameEvent::goalScored)
        RULES_shootoutScored();
    else if (isOutOfPlayAward(event))
        RULES_shootoutMissed();
}

// While the referee waits for an advantage, only a goal for the fouled team stands.
static bool endsAdvantage(GameEvent event, const AwardEvent& award)
{
    if (match().referee.behaviour != RefereeBehaviour::watchAdvantage || VAR_getint("REFCALL_NO_FOUL") == 1)
        return false;
    return isOutOfPlayAward(event) ||
           (event == GameEvent::goalScored && award.scoringTeam != match().foul.victim->team->index);
}

static void onMatchPlayEvent(GameEvent event, const EventPayload& payload)
{
    const MatchState& state = match().state;
    const AwardEvent award = EVENT_read<AwardEvent>(payload);
    switch (event)
    {
    case GameEvent::outForGoalKick:
        return RULES_awardGoalKick(award.team);
    case GameEvent::outForCorner:
        return RULES_awardCorner(award.team);
    case GameEvent::outForThrowIn:
        return RULES_awardThrowIn(award.team);
    case GameEvent::goalScored:
        return RULES_awardGoal();
    case GameEvent::ballReleased:
        return RULES_takeOffsideSnapshot(*award.player);
    case GameEvent::ballTaken:
        if (!state.isPractice() && RULES_isOffsideOn() && VAR_getint("REFCALL_NO_FOUL") != 1)
            RULES_judgeOffside(*award.player);
        return;
    case GameEvent::foulContact:
        return RULES_judgeFoul(EVENT_read<ContactEvent>(payload));
    case GameEvent::foulAwarded:
        if (VAR_getint("REFCALL_NO_FOUL") != 1)
            RULES_awardFoul();
        return;
    default:
        return;
    }
}

// A practice of set pieces only knows the award of its next attempt.
static void onPracticeEvent(GameEvent event, const EventPayload& payload)
{
    if (event == GameEvent::outForCorner && PRACTICE_isCorner(match().state.practiceMode))
        RULES_awardCorner(EVENT_read<AwardEvent>(payload).team);
    else if (event == GameEvent::foulAwarded && match().referee.practiceSituationSet)
        RULES_awardFoul();
}

static void RULES_onPlayEvent(GameEvent event, const EventPayload& payload)
{
    const RefereeState& referee = match().referee;
    if (referee.awarding)
        return;
    if (event == GameEvent::ballOut)
    {
        if (isBallInPlay() && referee.behaviour != RefereeBehaviour::callOffside)
            RULES_judgeBallOut();
    }
    else if (referee.shootout)
        onShootoutEvent(event);
    else if (PRACTICE_isSetPiece(match().state.practiceMode))
        onPracticeEvent(event, payload);
    else if (endsAdvantage(event, EVENT_read<AwardEvent>(payload)))
        RULES_awardFoul();
    else
        onMatchPlayEvent(event, payload);
}

static void endDecidedMatch()
{
    RefereeState& referee = match().referee;
    referee.phase = RulesPhase::periodEnded;
    if (referee.shootout) // its result is recorded already
        return EVENT_post(GameEvent::stoppageShown);
    referee.whistleAtOnce = true;
    const auto scores = RULES_getTieScores();
    RULES_decideMatchResult(scores[1] >= scores[0]);
}

// Sends off everyone who has been shown a red card. Returns false if that has left a team too few players and
// so ended the match.
static bool sendOffAndPlayOn()
{
    while (const PlayerRef offender = REFEREE_findSentOff())
    {
        REFEREE_setBehaviour(RefereeBehaviour::sendOff);
        if (RULES_isTeamOut(offender->team->index))
            return false;
    }
    return true;
}

static void continueAfterPresentation()
{
    RefereeState& referee = match().referee;
    // The end of some earlier presentation must neither interrupt play nor swallow the final whistle.
    if (isBallInPlay() || REFEREE_isAboutToWhistle())
        return;
    switch (referee.phase)
    {
    case RulesPhase::restart:
        if (!sendOffAndPlayOn())
            return;
        SUBST_performAtStoppage();
        return REFEREE_setBehaviour(RefereeBehaviour::setUpRestart);
    case RulesPhase::periodEnded:
        // A player who was shown a red card at the final whistle stays, since no restart follows.
        if (match().state.clock.flags & kClockResultFinal || sendOffAndPlayOn())
            REFEREE_setBehaviour(RefereeBehaviour::closePeriod);
        return;
    case RulesPhase::matchDecided:
        return endDecidedMatch();
    }
}

static void resumePlay(PlayState play)
{
    MatchState& state = match().state;
    state.clock.flags &= ~(kClockStoppage | kClockHeld);
    state.flags &= ~kMatchStoppage;
    match().ball.ballFlags &= ~kBallOut;
    match().substitutions.considered = false;
    state.focus = {};
    RULES_setPlayState(state.restartTeam, play);
    EVENT_post(GameEvent::playResumed);
}

static void RULES_onPeriodEvent(GameEvent event, const EventPayload&)
{
    switch (event)
    {
    case GameEvent::periodOver:
        return RULES_onTimeUp();
    case GameEvent::stoppageShown:
        return continueAfterPresentation();
    case GameEvent::restartTaken:
        return resumePlay(PlayState::open);
    case GameEvent::shootoutKickTaken:
        resumePlay(PlayState::shootoutKickInPlay);
        return REFEREE_setBehaviour(RefereeBehaviour::watchShootoutKick);
    case GameEvent::setPieceKicked:
        match().state.lastKickFrame = match().state.clock.frame;
        return;
    default:
        return;
    }
}

void RULES_registerEvents()
{
    using enum GameEvent;
    for (const GameEvent event : {ballOut, outForCorner, outForThrowIn, outForGoalKick, goalScored, ballTaken,
                                  ballReleased, foulContact, foulAwarded})
        EVENT_register(event, RULES_onPlayEvent);
    for (const GameEvent event : {periodOver, stoppageShown, restartTaken, shootoutKickTaken, setPieceKicked})
        EVENT_register(event, RULES_onPeriodEvent);
}
