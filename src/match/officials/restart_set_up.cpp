#include "match/officials/restart_set_up.h"

#include "ai/player/move_groups.h"
#include "ai/team/formation/slots.h"
#include "match/ball/possession.h"
#include "match/control/controllers.h"
#include "match/core/actors.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/movement.h"
#include "match/core/play_state.h"
#include "match/core/search.h"
#include "match/core/team_state.h"
#include "match/officials/linesmen.h"
#include "match/officials/referee.h"
#include "match/officials/referee_movement.h"
#include "match/officials/signals.h"
#include "match/rules/clock.h"
#include "match/rules/fouls.h"
#include "match/rules/period_end.h"
#include "match/rules/restart_spot.h"
#include "match/rules/state.h"

namespace
{
enum class SetUpStep
{
    placeEverybody,
    letTasksBegin,
    settle,
    pauseBeforeShootoutKick,
    waitForPlayers,
    whistle
};
}

static void putPlayersAtTargets()
{
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            ACTOR_of(*player).setPosition(ACTOR_of(*player).getMoveTarget());
    TEAM_updateDeepestDefenders();
}

// Places are kept onside, which depends on where the opponents stand: the second pass sees them in place.
static void placePlayers(PlayState restart)
{
    FORMATION_buildSlots(restart, true);
    for (int pass = 0; pass < 2; pass++)
    {
        for (const MatchTeam& team : match().teams)
            TEAM_moveToFormationTargets(team, restart);
        TEAM_scaleGoalKickTargets(restart);
        putPlayersAtTargets();
    }
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            AI_placeStanding(*player, PLAYER_getPosition(*player), PLAYER_angleToBall(*player));
}

static void placeEverybody()
{
    MatchState& state = match().state;
    BallState& ball = match().ball;
    const PlayState restart = state.restartKind;
    RULES_releaseKeepersBall();
    if (restart == PlayState::kickOff)
        BESIM_resetPeriodState();
    state.flags |= kMatchStoppage | kMatchRefereeBusy;
    for (MatchTeam& team : match().teams)
        TEAM_setPlayerMark(team, true);
    ball.restartSpot = RULES_computeRestartSpot(restart);
    BALL_reset(ball.restartSpot, KeepHolder::no);
    state.focus = {};
    placePlayers(restart);
    REFEREE_jumpToTarget();
    LINESMAN_placeForRestart();
    RULES_setPlayState(state.restartTeam, restart);
}

// The tasks have run by now, and the taker and those around him have chosen their places.
static void settle()
{
    REFEREE_setRestartTarget(match().state.restartKind);
    REFEREE_jumpToTarget();
    putPlayersAtTargets();
    LINESMAN_placeForRestart();
    CONTROL_giveToNearestForRestart();
    match().referee.practiceSituationSet = false;
    EVENT_post(GameEvent::restartSetUp);
}

// Throw-ins, corners and goal kicks need no whistle; a free kick gets one only after a card.
static void whistleRestart()
{
    constexpr int framesToWhistle = 50;
    MatchState& state = match().state;
    const PlayState play = state.playState;
    if (play == PlayState::kickOff || play == PlayState::penaltyKick || play == PlayState::freeKick ||
        play == PlayState::shootoutKick)
    {
        if (match().referee.frames < framesToWhistle)
            return;
        if (play != PlayState::freeKick || match().foul.card)
            EVENT_post(GameEvent::restartWhistle, SignalEvent{REFEREE_getPosition()});
    }
    state.flags &= ~kMatchRefereeBusy;
    REFEREE_endBehaviour();
    RULES_clearFoul();
}

void REFEREE_setUpRestart()
{
    constexpr int shootoutPause = 100, longestWait = 100;
    const RefereeState& referee = match().referee;
    switch (SetUpStep(referee.step))
    {
    case SetUpStep::placeEverybody:
        REFEREE_nextStep();
        return placeEverybody();
    case SetUpStep::letTasksBegin:
        return REFEREE_nextStep();
    case SetUpStep::settle:
        REFEREE_nextStep();
        if (match().state.restartKind != PlayState::shootoutKick)
            REFEREE_nextStep();
        return settle();
    case SetUpStep::pauseBeforeShootoutKick:
        if (referee.frames >= shootoutPause)
            REFEREE_nextStep();
        return;
    case SetUpStep::waitForPlayers:
        if (referee.frames >= longestWait || !(TEAM_hasFlaggedPlayer(0) || TEAM_hasFlaggedPlayer(1)))
            REFEREE_nextStep();
        return;
    case SetUpStep::whistle:
        return whistleRestart();
    }
}
