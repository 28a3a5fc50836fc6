#include "match/core/besim.h"

#include "ai/player/onetwo.h"
#include "ai/team/formation.h"
#include "ai/team/levels.h"
#include "ai/team/messages.h"
#include "ai/team/partition.h"
#include "ai/team/tactics.h"
#include "match/ball/ball.h"
#include "match/ball/possession.h"
#include "match/control/handover.h"
#include "match/control/steering.h"
#include "match/core/actors.h"
#include "match/core/boards.h"
#include "match/core/commands.h"
#include "match/core/contact.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/periods.h"
#include "match/core/setup.h"
#include "match/core/teamstate.h"
#include "match/flow/tracker.h"
#include "match/rules/clock.h"
#include "match/rules/referee.h"
#include "system/random.h"
#include "system/settings.h"

std::string BESIM_findMissingSetting()
{
    for (const std::string_view name :
         {VAR_name("BALL_GRAVITY"), VAR_name("BALL_AIR_RESISTANCE_XZ"), VAR_name("BALL_AIR_RESISTANCE_Y"),
          VAR_name("BALL_ROLLING_COEFF"), VAR_name("RAIN_BALL_ROLLING_COEFF"),
          VAR_name("BUMPY_GROUND_TESTS_X"), VAR_name("BUMPY_GROUND_TESTS_Z"),
          VAR_name("MAX_BALL_VELOCITY_XZ"), VAR_name("MAX_BALL_VELOCITY_Y"), VAR_name("FIELD_WIDTH"),
          VAR_name("FIELD_LENGTH"), VAR_name("SPRINT_SPEED_EX"), VAR_name("OPTIONS/HALF_LENGTH")})
        if (VAR_getfloat(name) == 0)
            return std::string(name);
    return {};
}

// --- entry, start, end

void BESIM_init(const ActorMaker& makeActor)
{
    AICMD_reset();
    match() = {};
    DIFFICULTY_loadLevels();
    FIELD_setDimensions(VAR_getfloat("FIELD_WIDTH"), VAR_getfloat("FIELD_LENGTH"));
    FIELD_loadCollisionFile(MATCH_setup.stadium);
    PLAYER_initAll(makeActor);
    AISPACE_create();
    RULES_registerEvents();
}

// A situation begins with the clock somewhere in its period.
static int elapsedOfSituation(const MatchPeriod& period)
{
    const int minutesLeft = std::clamp(VAR_getint("SITUATION/TIME_LEFT"), 0, period.minutes);
    return period.minutes ? (period.minutes - minutesLeft) * period.length / period.minutes : 0;
}

static int firstPeriod()
{
    const int mode = match().state.matchMode;
    return mode == 2 ? std::clamp(VAR_getint("SITUATION/HALF"), 0, 6) : mode == 3 ? 4 : 0;
}

void BESIM_startMatch()
{
    MatchState& state = match().state;
    RULES_resetForMatch();
    state = {};
    state.practiceMode = VAR_getint("PRACTICE_MODE");
    if (state.practiceMode)
        VAR_setint("FRIENDLY_MODE", 0);
    state.matchMode = VAR_getint("FRIENDLY_MODE");
    state.practicePlayers = state.practiceMode == 2 ? 10 : VAR_getint("PRACTICE_PLAYERS");
    state.practiceComputerPlayers = state.practiceMode == 2 ? 0 : VAR_getint("PRACTICE_PLAYERS_CPU");
    state.nextPeriod = firstPeriod();
    STATS_reset();
    for (const int team : {0, 1})
        TEAM_setUpSituation(team);
    FORMATION_initForMatch();
    REFEREE_startMatch();
    BALL_init();
    for (const int team : {0, 1})
        CONTROL_reassignAll(team);
    MATCHTRACK_reset();
    BESIM_setMatchLength();
    if (state.nextPeriod == 4)
        state.periods[2].minutes = state.periods[3].minutes = 0;
    TACTICS_initForMatch();
    const int style = RAND_next16() % 101;
    state.setPieceStyles = {style<40, style> 90};
}

// Everything that a period begins without.
static void resetPeriodState()
{
    MatchState& state = match().state;
    state.flags &= ~(kMatchThrowInEnds | kMatchRefereeBusy);
    state.marker = {};
    state.marker.point = match().ball.position;
    state.playState = state.restartKind = PlayState::kickOff;
    state.oddStep = false;
    state.possessionFrames = state.closeControlFrames = 0;
    state.ownGoalPlayer = state.scorer = state.restartPlayer = state.restartTarget = state.lastTouch =
        state.shootoutKicker = state.previousShootoutKicker = nullptr;
    state.foulHeat = 0;
    state.teamFoulHeat = {};
    BALL_reset({}, KeepHolder::no);
    state.focus = match().ball.position;
    AIMSG_reset();
}

static void startClock(int number)
{
    MatchState& state = match().state;
    MatchClock& clock = state.clock;
    const MatchPeriod& period = state.periods[std::size_t(number)];
    // Added time is not counted on: a period begins where the ones before it nominally end.
    clock.matchTime = 0;
    for (int i = 0; i < number; i++)
        clock.matchTime += state.periods[std::size_t(i)].length;
    const bool situation = state.matchMode == 2 && firstPeriod() == number;
    clock.periodTime = situation ? elapsedOfSituation(period) : 0;
    clock.matchTime += clock.periodTime;
    clock.period = number;
    clock.periodLength = period.length;
    clock.kind = period.kind;
    clock.addedTime = clock.framesTowardSecond = clock.framesThisStep = clock.countdown = 0;
    clock.stepAccumulator = 0;
    clock.countedStoppageFrames = 500;
    clock.freeStoppageFrames = 0;
    clock.flags &= ~(kClockAddedTimeAnnounced | kClockStopped | kClockPeriodOver);
    clock.flags |= kClockStoppage | kClockHeld; // until the period's first restart
}

void BESIM_startHalf()
{
    MatchState& state = match().state;
    const int number = state.nextPeriod;
    const MatchPeriod& period = state.periods[std::size_t(number)];
    const bool shootout = period.kind == PeriodKind::shootout;
    resetPeriodState();
    startClock(number);
    STATS_markPeriodStart();
    if (shootout)
        state.playState = state.restartKind = PlayState::shootoutKick;
    for (MatchTeam& team : match().teams)
        TEAM_initForPeriod(team,
                           team.index == 0 || shootout ? period.firstHalfSides : 1 - period.firstHalfSides);
    FORMATION_refreshTeams();
    for (const int team : {0, 1})
        CONTROL_reassignAll(team);
    BALL_placeForPeriod();
    REFEREE_startPeriod();
    if (!shootout)
        RULES_setPlayState(period.kickOffTeam, PlayState::beforePeriod);

    EVENT_post(GameEvent::periodStarted, PeriodEvent{shootout, number});
    if (number == firstPeriod())
        EVENT_post(GameEvent::matchStarted);
    if (!shootout)
        state.nextPeriod++;
}

void BESIM_endMatch()
{
    RULES_resetForMatch();
    FIELD_freeCollisionGeometry();
    TEAM_deleteActors();
    AISPACE_free();
    AICMD_reset();
}

// --- one step

// An event of a player's move that falls into the step splits it.
static void advanceActors(int frames)
{
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
        {
            Animation::VORNActor& actor = ACTOR_of(*player);
            const float toEvent = std::min(actor.timeToEvent(), float(frames));
            if (toEvent < float(frames))
                actor.update(toEvent, true);
            actor.update(float(frames) - (toEvent < float(frames) ? toEvent : 0), false);
        }
}

static void countPossession(int frames)
{
    MatchState& state = match().state;
    const PlayerRef holder = match().ball.possessor;
    if (state.playState != PlayState::open || !holder || holder->positionCode == 0)
        return;
    state.possessionFrames += frames;
    state.closeControlFrames += frames;
}

static void updateSpace()
{
    const PlayState play = match().state.playState;
    if (play == PlayState::shootoutKickInPlay || play >= PlayState::beforePeriod)
        return AISPACE_requestRebuild();
    AISPACE_updatePartitions();
    const PlayerRef holder = match().ball.possessor;
    if (!holder)
        return;
    for (const PlayerRef mate : holder->team->onPitch())
        if (mate != holder)
        {
            AIMSG_cancel(mate, AiMessageType::teammate);
            AIMSG_post(mate, 90, AiMessageType::teammate, float(mate->messageValue));
        }
}

// A pass that is about to arrive is judged before it does.
static void judgeArrivingPass()
{
    const MatchState& state = match().state;
    const ExpectedReception& pass = state.expected;
    const int left = pass.arrivalFrame - state.clock.frame;
    if (state.playState == PlayState::open && pass.active && pass.receiver && left >= 0 && left < 15 &&
        match().ball.pathBase > 40 && pass.receiver->team->offsideRegistered)
        RULES_onPossession(*pass.receiver);
}

static void updateFocus()
{
    MatchState& state = match().state;
    const BallState& ball = match().ball;
    if (state.playState != PlayState::open || !ball.possessor)
        return;
    const bool atFeet = ball.position.y <= 48;
    state.focus = atFeet ? PLAYER_getPosition(*ball.possessor) : ball.position;
}

static void takeControllerChanges()
{
    MatchState& state = match().state;
    if (!(state.flags & kMatchControllersChanged))
        return;
    for (const int team : {0, 1})
        CONTROL_reassignAll(team);
    state.flags &= ~kMatchControllersChanged;
}

// The order of these calls is part of the match: each sees what the ones before it have done.
static void updateFrame(int frames)
{
    MatchState& state = match().state;
    auto& [home, away] = match().teams;
    state.clock.framesThisStep = frames;
    advanceActors(frames);
    state.clock.frame += frames;
    state.clock.countdown = std::max(state.clock.countdown - frames, 0);
    state.oddStep = !state.oddStep;
    state.preferredReceiver = nullptr;

    CONTROL_updateAll();
    CONTROL_updateMarkerCursor();
    MATCH_hooks.updateCutScenes();
    if (!MATCH_hooks.cutScenePlays())
        BALL_update(frames);
    RULES_updateFrame();
    LINESMAN_update();
    countPossession(frames);
    FORMATION_buildSlots(state.playState, false);
    updateSpace();
    if (state.playState == PlayState::open)
        TACTICS_update();
    AI_oneTwoUpdate();
    SNIPER_update();
    BESIM_updateFreeBall();
    TEAM_updateState(home);
    TEAM_updateState(away);
    TEAM_updatePlayerPhysics(home);
    TEAM_updatePlayerPhysics(away);
    TEAM_updateRoleBehaviour(home);
    TEAM_updateRoleBehaviour(away);
    TEAM_updatePlayers(home);
    TEAM_updatePlayers(away);
    judgeArrivingPass();
    if (!MATCH_hooks.cutScenePlays() && !BALL_stepHeld())
        BODY_checkBallContacts();
    TEAM_updateManagement();
    takeControllerChanges();
    if (match().ball.possessor)
        state.lastPossessionTeam = match().ball.possessor->team->index;
    const PlayerRef control = match().ball.controlPlayer;
    STATS_countPossessionFrame(control, control ? control->team->index : 2, frames, match().ball.position.z);
    MATCHTRACK_update();
    MATCH_hooks.updateCommentary();
    updateFocus();
    CONTROL_updateRumble();
}

void BE_startmatch(std::uint32_t seed)
{
    TEAMSHEET_resetMarks();
    AICMD_record(RandomSeed{seed});
    AICMD_endFrame();
    BESIM_startMatch();
}

void BE_stepsim()
{
    const MatchState& state = match().state;
    const bool halted = state.flags & kMatchHalted;
    if (halted && !(state.practiceMode && state.flags & kMatchFrozen))
        return;
    AIMSG_tick();
    if (state.clock.flags & kClockPeriodOver)
        return;
    AICMD_endFrame();
    updateFrame(1);
}

void BESIM_freeze()
{
    match().state.flags |= kMatchFrozen;
    EVENT_post(GameEvent::matchFrozen);
}

void BESIM_unfreeze()
{
    match().state.flags &= ~kMatchFrozen;
}

bool BESIM_isTeamInPossession(int team)
{
    return match().state.playState == PlayState::open && BALL_getPossessingTeam() == team;
}
