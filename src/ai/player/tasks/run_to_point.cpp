// Task::runToPoint: an attacker's run to the target in his `runTarget`, called for by a human or chosen by
// the tactics. Whoever starts it sets the target, `runStage` and `runDuration`.

#include "ai/player/steering.h"
#include "ai/player/tasks/forward_run.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/control/queries.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "match/rules/offside.h"

namespace
{

// Shared by the steered and straight runs; runTimed uses a wider limit of its own.
constexpr float kRunnerFacesBallWithin = 144; // of his target

// Returns how far beyond the offside line the runner goes before he gives up.
float runAllowance(const MatchPlayer& runner)
{
    // Whole-number arithmetic: awareness 50 gives 50 * 96 / 100 + 24 = 72 units, and a timed run
    // halves that to 36.
    constexpr int least = 24, range = 96;
    const int allowance = PLAYER_getAttribute(runner, Attribute::awareness) * range / 100 + least;
    return float(RunStage(runner.runStage) == RunStage::timed ? allowance / 2 : allowance);
}

bool TASK_shouldAbandonRun(const MatchPlayer& runner)
{
    constexpr float arrived = 32, lineMargin = 100;
    const PlayerRef holder = match().ball.possessor;
    if (match().state.playState != PlayState::open || runner.isKeeper() || runner.controller ||
        (holder && (holder->isKeeper() || holder->team != runner.team)))
        return true;
    const Vector3 position = PLAYER_getPosition(runner);
    const auto line = TEAM_getOffsideLine(*runner.team);
    // The forward sign makes the difference positive beyond the line whichever way the team plays:
    // with sign -1, the line at -500 and the runner at -600 it is 100, past an allowance of 72.
    // Without a line this test is skipped.
    return PLAYER_distanceTo(runner, runner.runTarget) < arrived || !AI_isInsidePitch(position, lineMargin) ||
           (line && (position.z - *line) * TEAM_forwardSign(*runner.team) > runAllowance(runner));
}

void runSteered(MatchPlayer& runner)
{
    constexpr int requestInterval = 8, patience = 20;
    constexpr float stride = 480, longRun = 1920, slowest = 3, fullPush = 0.8f, runningSpeed = 6;
    const PlayerRef holder = match().ball.possessor;
    const Vector3 position = PLAYER_getPosition(runner);
    const int sinceRequest = match().state.clock.frame - runner.runStartFrame;
    const auto request = holder ? CONTROL_getSecondStickPolar(holder->controller) : std::nullopt;
    // runStartFrame holds the frame of the last accepted request, so a stick kept pushed is read
    // again every 8 frames and sets the target 480 units from where the runner is then. A push
    // before that changes nothing.
    if (request && sinceRequest >= requestInterval)
    {
        runner.runStartFrame = match().state.clock.frame;
        runner.runTarget = PLANE_offset(position, stride, request->angle);
        AI_setSpeed(runner, std::lerp(slowest, AI_maxSpeed(runner),
                                      request->magnitude > fullPush ? 1 : request->magnitude));
    }
    else if (sinceRequest > patience)
    {
        // More than 20 frames without an accepted request fix the present direction: the target
        // moves out to 1920 units along it, and runStraight takes over on the next frame.
        runner.runTarget = PLANE_offset(position, longRun, PLAYER_angleToPoint(runner, runner.runTarget));
        runner.runStage = int(RunStage::straight);
    }
    // Only the steering gets the clamped point; runTarget may stay off the pitch, which keeps the
    // run's direction.
    AI_setSteerTarget(runner, FIELD_clampToPitch(runner.runTarget));
    if (ACTOR_of(runner).getSpeedRequest() < runningSpeed)
        AI_faceBall(runner);
    else
        AI_faceTravelOrBall(runner, kRunnerFacesBallWithin);
}

void runStraight(const MatchPlayer& runner)
{
    AI_setSteerTarget(runner, FIELD_clampToPitch(runner.runTarget));
    AI_setSpeed(runner, AI_maxSpeed(runner));
    AI_faceTravelOrBall(runner, kRunnerFacesBallWithin);
}

void driftAlongLine(MatchPlayer& runner, Vector3 target)
{
    constexpr float sideStep = 64, driftSpeed = 1.5f;
    // The target is a copy, so the stored runTarget keeps its x while the runner is sent 64 units
    // towards lower x.
    if (PLAYER_distanceTo(runner, target) < sideStep)
        target.x -= sideStep;
    // Counts only frames spent at the line; at 0 runTimed stops holding him there and he runs on
    // at full speed.
    runner.runDuration--;
    AI_setSteerTarget(runner, FIELD_clampToPitch(target));
    AI_setSpeed(runner, driftSpeed);
    AI_faceBall(runner);
}

void runTimed(MatchPlayer& runner)
{
    constexpr float fromGoalLine = 288, atLine = 48, faceBallWithin = 384, far = 960, veryFar = 1920;
    runner.runTarget.z = AI_clampToPitch(runner.runTarget, fromGoalLine).z;
    const auto line = TEAM_getOffsideLine(*runner.team);
    if (line && runner.runDuration > 0 && std::fabs(PLAYER_getPosition(runner).z - *line) < atLine)
        return driftAlongLine(runner, {runner.runTarget.x, 0, *line});
    AI_setSteerTarget(runner, FIELD_clampToPitch(runner.runTarget));
    AI_setSpeed(runner, AI_maxSpeed(runner));
    AI_faceTravelOrBall(runner, faceBallWithin);
    // Replaces the usual value set by AITASK_runToPoint: 1500 units gives 0.1 and 2000 gives 0.05,
    // while up to 960 the usual one stands.
    if (const float distance = AI_distanceToTarget(runner); distance > far)
        ACTOR_of(runner).setAcceleration(distance > veryFar ? 0.05f : 0.1f);
}

void AITASK_runToPoint(MatchPlayer& runner)
{
    if (TASK_shouldAbandonRun(runner))
    {
        runner.runStage = 0;
        return AITASK_set(runner, Task::openPlay, {.arguments = {1}});
    }
    // Needed each frame: the task owns its acceleration, so PLAYER_runCallbacks does not restore
    // it, and runTimed may have changed it on the frame before.
    ACTOR_of(runner).setAcceleration(kUsualAcceleration);
    switch (RunStage(runner.runStage))
    {
    case RunStage::steered:
        return runSteered(runner);
    case RunStage::straight:
        return runStraight(runner);
    default:
        return runTimed(runner);
    }
}

const TaskRegistration kRunToPointTask(Task::runToPoint, {.run = AITASK_runToPoint});

} // namespace
