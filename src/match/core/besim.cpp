/*
 * Takes a match from entry to end. BESIM_canEnter checks the data, BESIM_init loads and registers
 * what lasts for the whole stay, and BE_startmatch clears the last match, seeds the generators and
 * calls BESIM_startMatch. That sets the modes, the line-ups and the first period's number in
 * state.nextPeriod. BESIM_startHalf starts the period of that number and moves it on, so it can be
 * called again whenever BESIM_isNextPeriodDue says so. BESIM_endMatch stores the best player and
 * frees the actors, the collision geometry and the command queue.
 */
#include "match/core/besim.h"

#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/keeper_state.h"
#include "ai/player/receive/feints.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/set_piece/state.h"
#include "ai/player/tackle/tackling.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/levels.h"
#include "ai/team/messages.h"
#include "ai/team/space/partition.h"
#include "ai/team/tactics/one_two.h"
#include "ai/team/tactics/tactics.h"
#include "ai/team/tuning.h"
#include "match/ball/ball.h"
#include "match/ball/possession.h"
#include "match/control/control_state.h"
#include "match/control/controllers.h"
#include "match/control/cues.h"
#include "match/control/handover.h"
#include "match/core/actors.h"
#include "match/core/commands.h"
#include "match/core/debug_switches.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/periods.h"
#include "match/core/setup.h"
#include "match/flow/flow.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"
#include "match/line_up/line_up.h"
#include "match/line_up/management.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "match/officials/linesmen.h"
#include "match/officials/referee.h"
#include "match/pitch/boards.h"
#include "match/restarts/kick_displays.h"
#include "match/restarts/penalty_state.h"
#include "match/rules/clock.h"
#include "match/rules/dispatch.h"
#include "match/rules/period_end.h"
#include "match/rules/practice.h"
#include "match/rules/shootout.h"
#include "match/rules/state.h"
#include "system/print.h"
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

// A team that the database does not know leaves its sheet empty.
static bool bothTeamsAreKnown()
{
    for (const int side : {0, 1})
        if (const TeamSheet& sheet = TEAMSHEET_get(side); sheet.playerCount == 0)
        {
            PRINT_message("BESIM_init - no match: there is no team %d\n", sheet.teamId);
            return false;
        }
    return true;
}

bool BESIM_canEnter()
{
    // At most one message comes out: an unknown team hides a missing setting, and that hides
    // missing formations.
    if (!bothTeamsAreKnown())
        return false;
    const std::string missing = BESIM_findMissingSetting();
    if (!missing.empty())
        PRINT_message("BESIM_init - no match without the setting %s\n", missing.c_str());
    else if (!FORMATION_first())
        PRINT_message("BESIM_init - no match without formations\n");
    return missing.empty() && FORMATION_first();
}

static void initTeams()
{
    PLAYER_initAll();
    std::ranges::for_each(match().teams, TEAM_nameStarters);
}

bool BESIM_init()
{
    // Begins with an empty queue even if the last match never released it.
    AICMD_stop();
    MATCH_reset();
    if (!ACTOR_createAll())
        return false;
    DIFFICULTY_loadLevels();
    AI_resetTackleTables();
    AI_loadFeintTuning();
    FIELD_setDimensions(VAR_getfloat("FIELD_WIDTH"), VAR_getfloat("FIELD_LENGTH"));
    FIELD_loadCollisionFile(MATCH_setup.stadium);
    initTeams();
    GOALIE_init();
    SETPIECE_initForMatch();
    CONTROL_readPadStyle();
    match().debug = {.singlePlayer = VAR_getint("DEBUG_TASK") != 0,
                     .oneOnOne = VAR_getint("ONE_ON_ONE") == 1,
                     .freeKickOff = VAR_getint("DEBUG_TEST") != 0,
                     .frozenTeams = VAR_getint("STUPID_TEAM")};
    FLOW_init();
    // Registered at entry, not in BESIM_startMatch: a match played again runs only BE_startmatch,
    // so its handlers are not added twice.
    MATCHTRACK_registerEvents();
    RULES_registerEvents();
    LINESMAN_registerEvents();
    ONETWO_registerEvents();
    MATCH_hooks.commentary.enterMatch();
    return true;
}

// The setting is read anew at each call, for the start, the clock and the matchStarted event, so
// SITUATION/HALF must not change meanwhile. matchMode must be set first; readModes does that.
static int firstPeriod()
{
    const MatchMode mode = match().state.matchMode;
    if (mode == MatchMode::situation)
        return std::clamp(VAR_getint("SITUATION/HALF"), kFirstHalf, kPeriods - 1);
    return mode == MatchMode::shootoutOnly ? kPeriodAfterExtraTime : kFirstHalf;
}

static void readModes(MatchState& state)
{
    state.gameMode = GameMode(VAR_getint("OPTIONS/GAMEMODE"));
    state.practiceMode = PracticeMode(VAR_getint("PRACTICE_MODE"));
    // Cleared before it is read for matchMode below, so a practice gets match mode 0 whatever was
    // chosen. The setting itself stays changed.
    if (state.isPractice())
        VAR_setint("FRIENDLY_MODE", 0);
    state.matchMode = MatchMode(VAR_getint("FRIENDLY_MODE"));
    state.practicePlayers = state.practiceMode == PracticeMode::timed ? 10 : VAR_getint("PRACTICE_PLAYERS");
    state.practiceComputerPlayers =
        state.practiceMode == PracticeMode::timed ? 0 : VAR_getint("PRACTICE_PLAYERS_CPU");
}

void BESIM_startMatch()
{
    MatchState& state = match().state;
    AISPACE_create();
    RULES_resetForMatch();
    readModes(state);
    // Holds at most until BESIM_startHalf, where BESIM_resetPeriodState clears the focus.
    if (state.gameMode == GameMode::penaltyPractice)
        state.focus.point = match().pitch.penaltySpots[1];
    state.nextPeriod = firstPeriod();
    // startClock adds to matchTime, so the sum has to begin from a cleared clock.
    state.clock = {};
    SUBST_reset();
    STATS_reset();
    for (const int team : {0, 1})
        TEAM_setUpSituation(team);
    INMATCH_addEverybody();
    REFEREE_startMatch();
    LINESMAN_park();
    BALL_init();
    for (const int team : {0, 1})
        CONTROL_reassignAll(team);
    MATCHTRACK_reset();
    TACTICS_reset();
    BESIM_setMatchLength();
    // A shoot-out that comes at once is not the end of extra time: the clock shows 90 minutes.
    if (state.nextPeriod == kPeriodAfterExtraTime)
        state.periods[kFirstExtraHalf].minutes = state.periods[kSecondExtraHalf].minutes = 0;
    CPUAI_resetState();
    for (const int team : {0, 1})
        CPUAI_loadTeamOptions(team);
    TACTICS_initForMatch();
    DIFFICULTY_rollShotMoods();
}

void BESIM_resetPeriodState()
{
    MatchState& state = match().state;
    state.flags &= ~(kMatchThrowInEnds | kMatchRefereeBusy);
    state.marker = {};
    // Taken before BALL_reset below moves the ball, so the marker keeps the place where the ball
    // last was.
    state.marker.point = match().ball.position;
    state.playState = state.restartKind = PlayState::kickOff;
    state.oddStep = false;
    state.possessionFrames = state.closeControlFrames = 0;
    state.ownGoalPlayer = state.scorer = state.restartPlayer = state.restartTarget = state.lastTouch =
        state.shootoutKicker = state.previousShootoutKicker = nullptr;
    state.focus = {};
    match().keepers = {};
    BALL_reset({}, KeepHolder::no);
    AIMSG_reset();
}

// A situation begins with the clock somewhere in its period.
static int elapsedOfSituation(const MatchPeriod& period)
{
    const int minutesLeft = std::clamp(VAR_getint("SITUATION/TIME_LEFT"), 0, period.minutes);
    // With 15 of 45 minutes left and a length of 2700 this is 30 * 2700 / 45 = 1800. Multiplying
    // first keeps what a division of whole numbers would drop. A period without minutes gives 0
    // instead of a division by zero.
    return period.minutes ? (period.minutes - minutesLeft) * period.length / period.minutes : 0;
}

static void startClock(int number)
{
    const MatchState& state = match().state;
    MatchClock& clock = match().state.clock;
    const MatchPeriod& period = state.periods[number];
    if (state.matchMode == MatchMode::situation && number == firstPeriod())
    {
        // To go on with that example: in the second half, after a first of 2700, matchTime becomes
        // 2700 + 1800 = 4500, or 75 minutes.
        for (int i = 0; i < number; i++)
            clock.matchTime += state.periods[i].length;
        clock.periodTime = elapsedOfSituation(period);
        clock.matchTime += clock.periodTime;
    }
    else
    {
        // What was played beyond the last period's length is not counted on.
        clock.matchTime += clock.periodLength - clock.periodTime;
        // The line above needs the old period's time and length, so both are replaced only now.
        // With 2790 played of 2700 it adds -90; with less played it adds the rest.
        clock.periodTime = 0;
    }
    clock.period = number;
    clock.periodLength = period.length;
    clock.kind = period.kind;
    clock.addedTime = clock.framesTowardSecond = clock.framesThisStep = clock.countdown = 0;
    clock.countedStoppageFrames = 500;
    clock.freeStoppageFrames = 0;
    // Clearing kClockPeriodOver makes BESIM_isNextPeriodDue false again. Other flags, such as
    // kClockResultFinal, pass through.
    clock.flags &= ~(kClockAddedTimeAnnounced | kClockStopped | kClockPeriodOver);
    clock.flags |= kClockStoppage | kClockHeld; // until the period's first restart
}

// A practice begins with its own restart, taken by the side that people play.
static void prepareFirstRestart(int kickOffTeam)
{
    MatchState& state = match().state;
    const PracticeMode practice = state.practiceMode;
    if (PRACTICE_isCorner(practice))
    {
        BALL_reset({0, 0, practice == PracticeMode::leftCorner ? -1200.0f : 1200.0f}, KeepHolder::no);
        state.restartKind = PlayState::cornerKick;
    }
    else if (PRACTICE_isFreeKick(practice))
    {
        RULES_setUpPracticeFreeKick(false);
        state.restartKind = PlayState::freeKick;
    }
    // Whatever the restart is, the period opens in beforePeriod, and restartKind holds what is to
    // be taken. Without a practice that is still the kick-off from BESIM_resetPeriodState.
    RULES_setPlayState(state.isPractice() ? RULES_practiceTeam().index : kickOffTeam,
                       PlayState::beforePeriod);
}

void BESIM_startHalf()
{
    MatchState& state = match().state;
    const int number = state.nextPeriod;
    const MatchPeriod& period = state.periods[number];
    const bool shootout = period.kind == PeriodKind::shootout;
    state.foulHeat = 0;
    state.teamFoulHeat = {};
    match().keepers = {};
    BESIM_resetPeriodState();
    startClock(number);
    STATS_markPeriodStart();
    state.restartTeam = period.kickOffTeam; // the sides line up by it
    // Replaces the kick-off that BESIM_resetPeriodState has just set, so this must come after it.
    if (shootout)
        state.playState = state.restartKind = PlayState::shootoutKick;
    else
        SUBST_performAtPeriodStart();
    // With firstHalfSides 1, team 0 gets 1 and team 1 gets 0. In a shoot-out both teams get 1.
    for (MatchTeam& team : match().teams)
        TEAM_initForPeriod(team,
                           team.index == 0 || shootout ? period.firstHalfSides : 1 - period.firstHalfSides);
    for (const int team : {0, 1})
        CONTROL_reassignAll(team);
    BALL_placeForPeriod();
    REFEREE_startPeriod();
    LINESMAN_park();
    if (shootout)
        RULES_startPenaltyShootout();
    else
        prepareFirstRestart(period.kickOffTeam);

    // Posted when clock, sides, ball and restart are set, so that whoever handles it finds the
    // period ready.
    EVENT_post(GameEvent::periodStarted, PeriodEvent{shootout, number});
    if (number == firstPeriod())
        EVENT_post(GameEvent::matchStarted);
    // A shoot-out leaves nextPeriod at its own number; the other periods hand over to the next.
    if (!shootout)
        state.nextPeriod++;
}

bool BESIM_isNextPeriodDue()
{
    const std::uint32_t flags = match().state.clock.flags;
    return flags & kClockPeriodOver && !(flags & kClockResultFinal);
}

void BESIM_endMatch()
{
    const SheetPlace best = MATCHTRACK_getBestPlayer();
    const int bestId = TEAMSHEET_get(best.team).players[best.index].playerId;
    // A best player who is no longer on the pitch is stored with id 0; his team is kept.
    match().statistics.best = {best.team, LINEUP_findOnPitch(best.team, bestId) ? bestId : 0};
    STATS_markPeriodStart(); // how long it was
    RULES_resetForMatch();
    FIELD_freeCollisionGeometry();
    ACTOR_deleteAll();
    AICMD_release();
}

// Makes a match that is played again begin as the first one did. Other states than these are set up anew by
// their own modules when a match starts.
static void forgetLastMatch()
{
    FLOW_resetSession(); // first: it ends a cut-scene, in which the old actors play
    Match& last = match();
    const auto renew = [](auto&... states) { ((states = {}), ...); };
    renew(last.teams, last.players, last.state, last.ball, last.keepers, last.penalty, last.setPiece,
          last.freeKickAim, last.kickCountdown, last.gauges, last.cues, last.contest, last.foul, last.offside,
          last.control, last.difficulty.weights);
    // A fixed seed makes these draws the same in each replay; BE_startmatch sets the match's own
    // seed later.
    RAND_seed16(0); // each new actor draws how fast he idles
    // Frees the old actors before the new ones are built, so the two sets never exist together.
    last.actors = {};
    last.actors.owned.reset(new MatchActors);
    // Teams, players and the control state were cleared above, so they are filled as at entry.
    initTeams();
    CONTROL_readPadStyle();
}

void BE_startmatch(std::uint32_t seed)
{
    TEAMSHEET_resetMarks();
    forgetLastMatch();
    // The seed takes the way of any command, and ending the frame carries it out at once, so both
    // generators are set before BESIM_startMatch and after forgetLastMatch has used its own seed.
    AICMD_record(CMD_OPTIONS_RANDOMSEED, seed);
    AICMD_endFrame();
    BESIM_startMatch();
    MATCH_hooks.commentary.startMatch();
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

// False for both teams during restarts.
bool BESIM_isTeamInPossession(int team)
{
    return match().state.playState == PlayState::open && BALL_getPossessingTeam() == team;
}

// A set point wins over a player, and a player over the ball.
Vector3 BESIM_getFocusPosition()
{
    const MatchFocus& focus = match().state.focus;
    return focus.point    ? *focus.point
           : focus.player ? PLAYER_getPosition(*focus.player)
                          : match().ball.position;
}
