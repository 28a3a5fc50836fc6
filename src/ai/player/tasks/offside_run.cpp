// Task::cpuOffsideRun: a run to the player's `runTarget` that stops short of the offside line and lasts
// `runDuration` frames at most. Nothing switches a player into it: the computer's runs use Task::runToPoint.

#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/core/movement.h"
#include "match/rules/offside.h"
#include "system/settings.h"

// Steers the runner, and returns whether his run goes on.
static bool continueOffsideRun(MatchPlayer& runner)
{
    constexpr float shortOfLine = 144, tolerance = 48;
    const PlayerRef holder = match().ball.possessor;
    if (match().state.playState != PlayState::open || runner.controller ||
        (holder && (holder->team != runner.team || holder == runner.team->sheetGoalkeeper)))
        return false;
    runner.runDuration -= match().state.clock.framesThisStep;
    Vector3 target = runner.runTarget;
    bool reachesLine = true;
    if (const auto line = TEAM_getOffsideLine(*runner.team); line && !VAR_getint("CPURUNOFFSIDE"))
    {
        const float forward = TEAM_forwardSign(*runner.team), limit = std::fabs(*line) - shortOfLine;
        reachesLine = limit - target.z * forward <= tolerance;
        target.z = forward * std::min(target.z * forward, limit);
    }
    AI_setSteerTarget(runner, FIELD_clampToPitch(target));
    return runner.runDuration > 0 && reachesLine;
}

static void AITASK_cpuOffsideRun(MatchPlayer& runner)
{
    if (continueOffsideRun(runner))
        return;
    runner.runStage = 0;
    AITASK_set(runner, Task::openPlay);
}

static const TaskRegistration kCpuOffsideRunTask(Task::cpuOffsideRun, {.run = AITASK_cpuOffsideRun});
