#include "match/rules/clock.h"

#include "match/ball/possession.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/play_state.h"
#include "match/officials/foul_call.h"
#include "match/officials/referee.h"
#include "match/officials/referee_movement.h"
#include "match/rules/state.h"
#include "system/settings.h"

static constexpr int kFramesPerClockSecond = 50;
static constexpr int kFreeStoppage = 500; // frames that a stoppage may last before it counts

void RULES_setPlayState(int team, PlayState playState)
{
    MatchState& state = match().state;
    BallState& ball = match().ball;
    state.previousPlayState = state.playState;
    state.playState = playState;
    state.restartTeam = team == kNeitherTeam ? 0 : team;
    state.restartEnd = match().teams[state.restartTeam].defendedEnd;
    state.playStateFrame = state.clock.frame;
    if (playState == PlayState::open)
    {
        for (MatchTeam& side : match().teams)
            TEAM_setPlayerMark(side, false);
        state.flags &= ~kMatchWallStands;
    }
    else
    {
        if (state.previousPlayState == PlayState::open && ball.possessor && !ball.held)
            BALL_clearPossessor(*ball.possessor);
        if (state.previousPlayState == PlayState::open)
            REFEREE_showOwedCard();
        if (playState == PlayState::throwIn)
            state.lastTouch = nullptr;
    }
    for (MatchTeam& side : match().teams)
    {
        if (side.playerCount == 0)
            continue;
        TEAM_setUpForPlayState(side);
        if (playState != PlayState::open)
            TEAM_clearOffsideMarks(side);
    }
}

void RULES_stopPlay(int team, PlayState restart)
{
    MatchState& state = match().state;
    state.clock.flags |= kClockStoppage;
    state.restartKind = restart;
    match().referee.phase = RulesPhase::restart;
    RULES_setPlayState(team, PlayState::stoppage);
}

static void countSeconds(MatchClock& clock, int frames)
{
    clock.framesTowardSecond += frames;
    if (clock.framesTowardSecond < kFramesPerClockSecond)
        return;
    clock.framesTowardSecond -= kFramesPerClockSecond;
    clock.periodTime++;
    clock.matchTime++;
    for (const int team : {0, 1})
        TEAM_updateCondition(team, Effort::secondGone);
}

// Long stoppages are made up for with added time, which is at most a quarter of the period.
static void countStoppage(MatchClock& clock, int frames)
{
    if (!(clock.flags & kClockStoppage))
    {
        clock.freeStoppageFrames = 0;
        return;
    }
    (clock.freeStoppageFrames < kFreeStoppage ? clock.freeStoppageFrames : clock.countedStoppageFrames) +=
        frames;
    const int added = match().state.gameMode == GameMode::noAddedTime
                          ? 0
                          : clock.countedStoppageFrames / kFramesPerClockSecond;
    clock.addedTime = std::min(added, clock.periodLength / 4);
}

void RULES_advanceClock(int frames)
{
    const MatchState& state = match().state;
    MatchClock& clock = match().state.clock;
    if (clock.flags & (kClockHeld | kClockStopped) ||
        (clock.flags & kClockStoppage && VAR_getint("OPTIONS/CLOCK") == 1))
        return;
    countSeconds(clock, frames);
    countStoppage(clock, frames);
    if (clock.kind == PeriodKind::shootout) // it lasts until it is decided
        return;
    if (clock.periodTime == clock.periodLength && clock.addedTime &&
        !(clock.flags & kClockAddedTimeAnnounced))
    {
        clock.flags |= kClockAddedTimeAnnounced;
        EVENT_post(GameEvent::addedTimeBegins);
    }
    if (VAR_getint("NEVERENDING_GAME") ||
        (state.practiceMode != PracticeMode::none && state.practiceMode != PracticeMode::timed))
        return;
    const int added = state.practiceMode == PracticeMode::timed ? 0 : clock.addedTime;
    if (clock.periodTime >= clock.periodLength + added)
        EVENT_post(GameEvent::periodOver); // again in every step until the whistle
}

// Fouls are forgotten while play goes on.
static void forgetFouls(MatchState& state)
{
    constexpr float matchCooling = 0.0003f, teamCooling = 0.0002f; // of the foul heat, per step
    const auto cool = [](float& heat, float by) { heat = std::max(heat - by, 0.0f); };
    cool(state.foulHeat, matchCooling);
    for (float& heat : state.teamFoulHeat)
        cool(heat, teamCooling);
}

void RULES_updateFrame()
{
    MatchState& state = match().state;
    if (state.playState == PlayState::open)
        forgetFouls(state);
    const bool frozen = state.flags & kMatchFrozen;
    if (!frozen || !match().referee.shootout)
        RULES_advanceClock(state.clock.framesThisStep);
    if (!frozen)
        REFEREE_runBehaviour(state.clock.framesThisStep);
    REFEREE_update();
}
