// The tasks of an outfield player who has nothing to do with the ball: he takes his place at stoppages and
// restarts, and in open play goes where the tactics or the stick send him.

#include "ai/player/defence/organic.h"
#include "ai/player/move_groups.h"
#include "ai/player/situation.h"
#include "ai/player/steering.h"
#include "ai/player/tackle/jostle.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/formation/slots.h"
#include "ai/team/tactics/orders.h"
#include "ai/team/tactics/proximity.h"
#include "ai/team/tactics/support.h"
#include "anim/actor/locomotion_tables.h"
#include "match/control/queries.h"
#include "match/control/sniper.h"
#include "match/control/stick_run.h"
#include "match/core/debug_switches.h"
#include "match/core/movement.h"
#include "match/restarts/keep_away.h"

static constexpr float kFaceBallWithin = 144; // of his target
static constexpr float kThrowInSpread = 720;  // from the ball to the thrower's team-mates

static bool isRefereeBusy()
{
    return match().state.flags & kMatchRefereeBusy;
}

static bool followsStick(const MatchPlayer& player)
{
    const PlayState state = match().state.playState;
    return player.controller && state != PlayState::goalKick && state != PlayState::penaltyKick &&
           state != PlayState::shootoutKick && state != PlayState::foulCalled;
}

// An actor only creeps up to its target, and starts no idle until it is asked to stand.
static void setSpeedUnlessThere(const MatchPlayer& player, float speed)
{
    constexpr float there = 12;
    AI_setSpeed(player, AI_distanceToTarget(player) < there ? 0 : speed);
}

static void runByStick(MatchPlayer& player)
{
    constexpr float sprintSpeed = 9, blend = 12;
    AI_setSpeed(player, CONTROL_isAction11Active(player) ? sprintSpeed : ACTOR_of(player).getCruiseSpeed());
    const Vector3 target = CONTROL_updateStickRun(player);
    AI_setSteerTarget(player, match().debug.freeKickOff ? target : TASK_clampKickOffHalf(player, target));
    AI_faceTravelOrBall(player, kFaceBallWithin);
    // A person who changes his mind during a sharp turn is obeyed before it ends.
    if (ACTOR_of(player).getCurrentSequence().category == Animation::kCategoryTransition)
        ACTOR_of(player).steerSequence();
    // Before a kick-off an actor does not leave an idle by itself.
    if (match().state.playState == PlayState::kickOff && ACTOR_of(player).isIdling() &&
        player.idleStickFrames == 0)
        MOVEGROUP_start(player, kWalkGroup, blend);
}

static Vector3 spreadAroundThrow(Vector3 point)
{
    constexpr float fromGoalLine = 160;
    const Vector3 spot = match().ball.restartSpot;
    point = FIELD_clampToPitch(PLANE_offset(spot, kThrowInSpread, MATCHMATH_heading(spot, point)));
    point.z = AI_clampToPitch(point, fromGoalLine).z;
    return point;
}

// --- Task::stoppageIdle and Task::watchBall

static void standFrozen(const MatchPlayer& player)
{
    constexpr float blend = 8;
    AI_standStill(player);
    const Animation::Sequence* stand = Animation::ANIM_findSequence("PHASE_FORWARD");
    if (stand && &ACTOR_of(player).getCurrentSequence() != stand)
        ACTOR_of(player).playSequence(*stand, PLAYER_getFacing(player), blend);
}

static void walkToSlot(const MatchPlayer& player)
{
    const PlayState state = match().state.playState;
    const bool crowdsThrower = state == PlayState::throwIn && !player.isKeeper() &&
                               PLAYER_distanceTo(player, match().ball.position) < kThrowInSpread;
    AI_setSteerTarget(player, crowdsThrower ? spreadAroundThrow(PLAYER_getPosition(player))
                                            : FIELD_clampToPitch(FORMATION_slotTarget(player, state)));
    AI_faceTravelOrBall(player, crowdsThrower ? kThrowInSpread : kFaceBallWithin);
}

static void AITASK_stoppageIdle(MatchPlayer& player)
{
    const PlayState state = match().state.playState;
    if (match().debug.isFrozen(player.team->index))
        return standFrozen(player);
    if (followsStick(player))
        runByStick(player);
    if (state == PlayState::open)
        AITASK_set(player, Task::openPlay);
    else if (isRefereeBusy() || (player.controller && state == PlayState::cornerKick))
        AITASK_set(player, Task::openPlay, {.arguments = {1}});
    else if (!player.controller)
        walkToSlot(player);
}

static void AITASK_shortPause(MatchPlayer& player)
{
    constexpr int pauseFrames = 50;
    if (followsStick(player) && match().state.playState != PlayState::throwIn)
        runByStick(player);
    else
        AI_faceBall(player);
    if (player.subStateFrames >= pauseFrames)
        AITASK_set(player, Task::stoppageIdle);
}

// --- Task::openPlay

// The thrower's team-mates keep a throw's distance from him.
static void TASK_throwInPosition(const MatchPlayer& player)
{
    constexpr float nearestReceiver = 560;
    const Vector3 target = ACTOR_of(player).getMoveTarget();
    if (MATCHMATH_planarDistance(target, match().ball.restartSpot) < nearestReceiver)
        AI_setSteerTarget(player, spreadAroundThrow(target));
}

static void takeRestartPlace(const MatchPlayer& player)
{
    constexpr float shootoutWatchDistance = 1440;
    const MatchState& state = match().state;
    const bool restartIsOurs = player.team->index == state.restartTeam;
    if (state.playState == PlayState::freeKick && !player.controller &&
        TEAM_findPlayerInTask(*player.team, Task::shortFreeKick))
        AI_setSteerTarget(player, FORMATION_slotTarget(player, PlayState::freeKick));
    else if (state.playState == PlayState::throwIn && restartIsOurs && !player.controller)
        TASK_throwInPosition(player);
    else if (state.playState == PlayState::shootoutKick &&
             std::fabs(PLAYER_getPosition(player).z - match().ball.restartSpot.z) > shootoutWatchDistance)
        AI_standStill(player);
}

static void followSteeredRun(const MatchPlayer& player, const SteeredRun& run)
{
    constexpr float leastSpeed = 6, faceBallWithin = 96, acceleration = 0.6f;
    AI_setSteerTarget(player, run.aimPoint);
    AI_setSpeed(player, std::max(run.speed, leastSpeed));
    AI_faceTravelOrBall(player, faceBallWithin);
    ACTOR_of(player).setAcceleration(acceleration);
}

// A runner who has overshot a near target brakes before he turns, or he would circle around it.
static bool isRunningPast(const MatchPlayer& player, Vector3 target)
{
    constexpr float near = 384, leastSpeed = 1.5f;
    return PLAYER_getSpeed(player) >= leastSpeed && PLAYER_distanceTo(player, target) < near &&
           MATCHMATH_absWrapTurn(PLAYER_angleToPoint(player, target) - ACTOR_of(player).getNodeFacing()) >
               0.25f;
}

static void followTactics(const MatchPlayer& player)
{
    const TacticalOrders& orders = TACTICS_ordersOf(player);
    ACTOR_of(player).setMoveTarget(TACTICS_steerClear(player, orders.target), orders.arrives);
    AI_faceToward(player, orders.facePoint);
    setSpeedUnlessThere(player, isRunningPast(player, orders.target) ? 0 : orders.pace);
    ACTOR_of(player).setAcceleration(orders.urgency);
}

static void positionInOpenPlay(MatchPlayer& player)
{
    if ((player.controller || TACTICS_hasTackleChance(player)) && AI_organicDefenceCheck(player))
        return;
    if (SUPPORT_canStart(player))
        SUPPORT_addPlayer(player);
    if (const auto run = SNIPER_storedAimPoint(player))
        followSteeredRun(player, *run);
    else if (player.controller)
        runByStick(player);
    else
        followTactics(player);
    Animation::VORNActor& actor = ACTOR_of(player);
    actor.setMoveTarget(TACTICS_passFallenKeeper(player, actor.getMoveTarget()), actor.isArriving());
}

static void positionAtStoppage(MatchPlayer& player)
{
    takeRestartPlace(player);
    if (!isRefereeBusy() && followsStick(player))
        return runByStick(player);
    const float cruise = ACTOR_of(player).getCruiseSpeed();
    const bool arrived = !isRefereeBusy() || TASK_isAtRestartPosition(player);
    setSpeedUnlessThere(player, arrived ? cruise : PLAYER_restartMoveSpeed(player, cruise));
    AI_faceTravelOrBall(player, kFaceBallWithin);
}

static void AITASK_openPlayPosition(MatchPlayer& player)
{
    if (player.isKeeper()) // he has just changed places with the goalkeeper
        return AITASK_set(player, Task::keeperAlert);
    const PlayState state = match().state.playState;
    MOVEGROUP_leaveSpecialGroup(player);
    ACTOR_of(player).setAcceleration(kUsualAcceleration);
    if (player.marker && AI_canStartJostleTest(player))
        AI_startJostleTest(player, *player.marker);
    else if (state == PlayState::foulCalled || (state == PlayState::afterGoal && !player.controller))
        AITASK_set(player, Task::stoppageGesture);
    else if (state == PlayState::open)
        positionInOpenPlay(player);
    else
        positionAtStoppage(player);
}

// --- Task::supportRun

static void AITASK_supportRun(MatchPlayer& player)
{
    const auto order = SUPPORT_order(player);
    if (!order)
        return;
    ACTOR_of(player).setMoveTarget(order->point, !order->running);
    AI_faceToward(player, order->running ? order->point : match().ball.position);
    AI_setSpeed(player, order->speed);
}

static const TaskRegistration kStoppageIdleTask(Task::stoppageIdle, {.run = AITASK_stoppageIdle});
static const TaskRegistration kShortPauseTask(Task::watchBall, {.run = AITASK_shortPause});
static const TaskRegistration kOpenPlayTask(Task::openPlay, {.run = AITASK_openPlayPosition});
static const TaskRegistration kSupportRunTask(Task::supportRun, {.run = AITASK_supportRun});
