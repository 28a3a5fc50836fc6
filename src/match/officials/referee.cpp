#include "match/officials/referee.h"

#include "match/core/events.h"
#include "match/core/match.h"
#include "match/officials/foul_call.h"
#include "match/officials/referee_movement.h"
#include "match/officials/restart_set_up.h"
#include "match/officials/signals.h"
#include "match/rules/advantage.h"
#include "match/rules/clock.h"
#include "match/rules/fouls.h"
#include "match/rules/period_end.h"
#include "match/rules/result.h"
#include "match/rules/shootout.h"

void REFEREE_nextStep()
{
    match().referee.step++;
    match().referee.frames = 0;
}

void REFEREE_endBehaviour()
{
    match().referee.behaviour = RefereeBehaviour::none;
}

static void endAfter(int frames)
{
    if (match().referee.frames <= frames)
        return;
    REFEREE_endBehaviour();
    EVENT_post(GameEvent::refereeDone);
}

static constexpr int kFramesAfterAward = 60;

static void waitAfterGoal()
{
    if (match().referee.step == 0)
    {
        RULES_setPlayState(match().state.restartTeam, PlayState::afterGoal);
        REFEREE_nextStep();
    }
    endAfter(kFramesAfterAward);
}

namespace
{
enum class WhistleStep
{
    start,
    raiseWhistle,
    afterWhistle
};
}

bool REFEREE_isAboutToWhistle()
{
    const RefereeState& referee = match().referee;
    return referee.behaviour == RefereeBehaviour::whistlePeriodEnd &&
           WhistleStep(referee.step) != WhistleStep::afterWhistle;
}

static void blowPeriodWhistle()
{
    EVENT_post(GameEvent::matchFrozen);
    RULES_prepareKickOff();
    const bool matchOver = match().state.clock.flags & kClockResultFinal;
    EVENT_post(GameEvent::periodWhistle, SignalEvent{REFEREE_getPosition(), matchOver});
}

static void whistlePeriodEnd()
{
    constexpr int framesToWhistle = 40, framesAfterWhistle = 20;
    RefereeState& referee = match().referee;
    if (WhistleStep(referee.step) == WhistleStep::start)
    {
        OFFICIAL_playSignal(ACTOR_ofReferee(), "REF_WHISTLEHALF", ACTOR_ofReferee().getFacing());
        REFEREE_nextStep();
    }
    if (WhistleStep(referee.step) == WhistleStep::afterWhistle)
        endAfter(framesAfterWhistle);
    else if (std::exchange(referee.whistleAtOnce, false) || RULES_isTeamOut(0) || RULES_isTeamOut(1))
    {
        REFEREE_endBehaviour();
        blowPeriodWhistle();
    }
    else if (referee.frames > framesToWhistle)
    {
        REFEREE_nextStep();
        blowPeriodWhistle();
    }
}

void REFEREE_runBehaviour(int frames)
{
    match().referee.frames += frames;
    switch (match().referee.behaviour)
    {
    case RefereeBehaviour::none:
        return;
    case RefereeBehaviour::setUpRestart:
        return REFEREE_setUpRestart();
    case RefereeBehaviour::callFoul:
        return REFEREE_callFoul();
    case RefereeBehaviour::sendOff:
        return REFEREE_sendOff();
    case RefereeBehaviour::callOffside:
        return REFEREE_callOffside();
    case RefereeBehaviour::afterGoal:
        return waitAfterGoal();
    case RefereeBehaviour::whistlePeriodEnd:
        return whistlePeriodEnd();
    case RefereeBehaviour::watchShootoutKick:
        return REFEREE_watchShootoutKick();
    case RefereeBehaviour::waitAfterAward:
        return endAfter(kFramesAfterAward);
    case RefereeBehaviour::closePeriod:
        match().state.clock.flags |= kClockPeriodOver;
        return;
    case RefereeBehaviour::watchAdvantage:
        return REFEREE_watchAdvantage();
    }
}

void REFEREE_setBehaviour(RefereeBehaviour behaviour)
{
    RefereeState& referee = match().referee;
    referee.behaviour = behaviour;
    referee.step = referee.frames = 0;
    REFEREE_runBehaviour(0);
}

// Clears everything but the score of a best-of-three final, which lasts longer than a period.
static void REFEREE_resetState()
{
    match().referee = {.scoreBeforeDecider = match().referee.scoreBeforeDecider};
}

void REFEREE_startMatch()
{
    match().foul = {};
    match().referee = {};
    match().shootout = {};
    ACTOR_ofReferee().setMoveTarget({}, true);
    OFFICIAL_jumpToTarget(ACTOR_ofReferee(), 0);
}

void REFEREE_startPeriod()
{
    const MatchClock& clock = match().state.clock;
    REFEREE_resetState();
    RULES_resetFouls();
    match().referee.shootout = clock.kind == PeriodKind::shootout;
    if (match().referee.shootout)
        REFEREE_setRestartTarget(PlayState::shootoutKick);
    else // before the match he waits beside the pitch, to walk on with the teams
        REFEREE_setRestartTarget(clock.period == kFirstHalf ? PlayState::beforePeriod : PlayState::kickOff);
    REFEREE_jumpToTarget();
}
