/*
 * Moves players from one task to another and runs the current one each frame. AITASK_set does the
 * switching; AITASK_reset, AITASK_start and AITASK_finish build on it for callers that also want
 * the old task's state cleared. PLAYER_runCallbacks calls the current handler, then the timed
 * callback, and then settles the acceleration and the distance from a restart. A handler may
 * itself switch tasks, so code that follows such a call must read the player's task again.
 */
#include "ai/player/tasks/tasks.h"

#include "ai/player/receive/receive_plan.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/gestures.h"
#include "ai/player/tasks/task_table.h"
#include "match/ball/possession.h"
#include "match/core/hooks.h"
#include "match/restarts/keep_away.h"

static void callHandler(TaskHandlers::Handler handler, MatchPlayer& player)
{
    if (handler)
        handler(player);
}

static void resumeCruising(const MatchPlayer& player)
{
    ACTOR_of(player).setSpeed(ACTOR_of(player).getCruiseSpeed());
}

static Task servingTask(const MatchPlayer& player, Task task)
{
    const bool positions = task == Task::openPlay || task == Task::restartPosition ||
                           task == Task::markingPosition || task == Task::attackingRun;
    if (!positions)
        return task;
    return player.isKeeper() ? Task::keeperAlert : Task::openPlay;
}

static bool isHeldByInjury(const MatchPlayer& player, Task wanted)
{
    if (player.injuryLockFrames <= 0 || match().state.playState != PlayState::open)
        return false;
    // In injuryStoppage no switch passes; in injuredDown only the one to injuryStoppage does.
    return player.task == Task::injuryStoppage ||
           (player.task == Task::injuredDown && wanted != Task::injuryStoppage);
}

static void enterTask(MatchPlayer& player, Task task, const TaskSwitch& options)
{
    player.previousTask = std::exchange(player.task, task);
    player.taskArguments = options.arguments;
    player.contactReaction = player.subState = player.subStateFrames = 0;
    player.flags &= ~(kPlayerTaskMark | kPlayerTakesDefaultTask | kPlayerLetsBallThrough);
    player.flags |= kPlayerTaskSwitched;
    if (AITASK_hasFlag(task, kTaskYieldsToDefault))
        player.flags |= kPlayerTakesDefaultTask;
    if (AITASK_hasFlag(task, kTaskLetsBallThrough))
        player.flags |= kPlayerLetsBallThrough;
    resumeCruising(player);
}

void AITASK_set(MatchPlayer& player, Task task, TaskSwitch options)
{
    callHandler(AITASK_handlers(player.task).leave, player);
    // Takes effect even if the switch is then refused. Task::receiveBall has
    // kTaskKeepsTacticsFree, so there the earlier value stands.
    if (!AITASK_hasFlag(task, kTaskKeepsTacticsFree))
        player.tacticsFree = AITASK_hasFlag(task, kTaskTacticsFree);
    // Must come before the comparison below: an outfielder in openPlay who is asked for
    // markingPosition counts as already there, and without force nothing restarts.
    task = servingTask(player, task);
    if (isHeldByInjury(player, task) || (task == player.task && !options.force))
        return;
    enterTask(player, task, options);
    if (options.runNow)
        callHandler(AITASK_handlers(task).run, player);
}

void AITASK_reset(MatchPlayer& player)
{
    callHandler(AITASK_handlers(player.task).reset, player);
    player.taskScratch = {};
    player.flags &= ~(kPlayerNotInPlace | kPlayerTaskMark);
    // The lock must be 0 before the AITASK_set below, or isHeldByInjury could refuse it in open
    // play.
    player.subState = player.injuryLockFrames = 0;
    resumeCruising(player);
    if (match().state.playState == PlayState::open)
        BALL_clearPossessor(player);
    AITASK_set(player, player.isKeeper() ? Task::keeperAlert : Task::stoppageIdle);
}

void AITASK_start(MatchPlayer& player, Task task, TaskSwitch options)
{
    // Passes through the idle task, so an outfielder started on a tackle has stoppageIdle as his
    // previousTask.
    AITASK_reset(player);
    AITASK_set(player, task, options);
}

void AITASK_finish(MatchPlayer& player)
{
    AITASK_start(player, Task::openPlay, {.runNow = true});
}

void PLAYER_setTimedCallback(MatchPlayer& player, int delayFrames, TimedCallback callback)
{
    player.timedCallback = callback;
    // At frame 1000 a delay of 15 makes it due from frame 1015.
    player.timedCallbackFrame = match().state.clock.frame + delayFrames;
}

static void runTimedCallback(MatchPlayer& player)
{
    if (player.timedCallbackFrame < 0 || match().state.clock.frame < player.timedCallbackFrame)
        return;
    // Cleared before the callback runs, so that a new one set from inside it is not wiped.
    player.timedCallbackFrame = -1;
    switch (std::exchange(player.timedCallback, TimedCallback::none))
    {
    case TimedCallback::armUpForRun:
        return MOVEGROUP_armUpForRun(player);
    case TimedCallback::armDown:
        return MOVEGROUP_armDown(player);
    case TimedCallback::none:
        break;
    }
}

void PLAYER_runCallbacks(MatchPlayer& player)
{
    const MatchState& state = match().state;
    // A frozen match stops the task but not the timed callback.
    if (!(state.flags & kMatchFrozen))
        callHandler(AITASK_handlers(player.task).run, player);
    runTimedCallback(player);
    // Asked after the handler has run, so if it switched tasks, the new task decides.
    if (!AITASK_hasFlag(player.task, kTaskOwnsAcceleration))
        ACTOR_of(player).setAcceleration(kUsualAcceleration);
    if (state.playState != PlayState::open && MATCH_hooks.cutScenes.state() == CutSceneState::idle)
        PLAYER_keepAwayFromRestart(player);
}

bool AITASK_isOutOfPlay(Task task)
{
    return AITASK_hasFlag(task, kTaskUnavailable);
}

bool AITASK_isBurst(const MatchPlayer& player)
{
    return player.task == Task::receiveBall;
}

bool AITASK_isStruggle(const MatchPlayer& player)
{
    return AI_isTurning(player);
}
