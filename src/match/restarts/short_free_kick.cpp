#include "match/restarts/short_free_kick.h"

#include "ai/player/move_groups.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/possession.h"
#include "match/control/controllers.h"
#include "match/control/restart_aim.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/restarts/patience.h"
#include "match/restarts/short_kick_choice.h"

namespace
{

enum class ShortKickStep
{
    waitForReferee,
    decide,
    stepToPlace,
    runUp,
    followThrough
};

struct ShortKickTask
{
    ShortKick kick;
    float startAim; // at the opponents' goal
    bool decided;
    PlayerRef receiver;
    Vector3 target;
    int flightFrames;
    float standFacing;
    int kickFrame; // of the run-up
};

// Returns the move that the taker lines up for: his stance before the decision, the kick after it.
const Animation::Sequence* shortKickMove(const ShortKickTask& task)
{
    constexpr float longBallPower = 0.66f;
    if (!task.decided)
        return Animation::ANIM_findSequence("SP_KICKOFF_DEFFK_STAND");
    if (task.kick.kind == KickKind::groundPass)
        return Animation::ANIM_findSequence("SP_KICKOFF_DEFFK_ISF_PASS");
    return Animation::ANIM_findSequence(task.kick.power < longBallPower ? "SP_KICKOFF_DEFFK_ISF_MED"
                                                                        : "SP_KICKOFF_DEFFK_ISF_LONG");
}

// Sends the taker to the spot from which his move meets the ball and plays it along the aim.
void SETPIECE_placeShortTaker(const MatchPlayer& taker, ShortKickTask& task)
{
    constexpr float walkingSpeed = 1.5f, acceleration = 0.1f;
    const bool mirror = PLAYER_isLeftFooted(taker);
    const Animation::Sequence* move = shortKickMove(task);
    const auto* way = move ? move->findEvent(Animation::EventKind::way) : nullptr;
    const auto* contact = move ? move->findEvent(Animation::EventKind::ballContact) : nullptr;
    const float kickAngle = way ? way->way.direction : 0;
    task.standFacing = MATCHMATH_wrapTurn(task.kick.aim - (mirror ? -kickAngle : kickAngle));
    AI_setSteerTarget(taker,
                      match().ball.position -
                          (contact ? AI_contactOffset(*contact, task.standFacing, mirror) : Vector3{}));
    AI_setSpeed(taker, walkingSpeed);
    ACTOR_of(taker).setAcceleration(acceleration);
    AI_faceBall(taker);
}

// Plays to the team-mate who is going nearest to the point at that distance along the aim.
void decideOnReceiver(const MatchPlayer& taker, ShortKickTask& task, float distance)
{
    const Vector3 point = PLANE_offset(match().ball.position, distance, task.kick.aim);
    task.receiver = TEAM_findNearestByMoveTarget(taker.team->index, point, {.except = taker});
    task.target = FIELD_clampToPitch(task.receiver ? ACTOR_of(*task.receiver).getMoveTarget() : point);
    task.decided = true;
}

ShortKickTask* undecidedKickOf(MatchPlayer& taker)
{
    if (taker.task != Task::shortFreeKick || AITASK_data<ShortKickTask>(taker).decided)
        return nullptr;
    return &AITASK_data<ShortKickTask>(taker);
}

// The stick, pushed to a side, turns the aim to that side of the picture, wherever the camera stands.
void turnAimByStick(const MatchPlayer& taker, ShortKickTask& task)
{
    constexpr float turnRate = 1.0f / 720, widest = 1.0f / 12;
    const StickSide side = CONTROL_getStickSide(taker.controller, task.startAim);
    if (side == StickSide::none)
        return;
    const float turned = task.kick.aim + (side == StickSide::left ? turnRate : -turnRate);
    task.kick.aim = MATCHMATH_wrapTurn(
        task.startAim + std::clamp(MATCHMATH_wrapTurn(turned - task.startAim), -widest, widest));
}

void decideKick(MatchPlayer& taker, ShortKickTask& task)
{
    constexpr int humanPatience = 750, choiceFrame = 20, computerPause = 61;
    if (task.decided)
        return;
    if (taker.controller)
    {
        turnAimByStick(taker, task);
        if (taker.subStateFrames > TASK_humanPatience(humanPatience))
            SETPIECE_aimPoint(taker, ShortKick{}.power);
    }
    else if (taker.subStateFrames == choiceFrame)
        task.kick = SETPIECE_chooseShortKick(taker, task.kick.aim);
    else if (taker.subStateFrames >= computerPause)
        (task.kick.kind == KickKind::lofted ? SETPIECE_aimPoint : SETPIECE_lobAimPoint)(taker,
                                                                                        task.kick.power);
}

// Tells whether the taker may choose his kick before the referee lets him play it. The picture doesn't show
// that the referee is still busy, so a person presses as soon as he has seen the taker. A press before that
// was meant to skip the scene that the wipe ends.
bool choosesEarly(const MatchPlayer& taker)
{
    constexpr int hiddenByWipe = 24, reactionFrames = 15;
    return taker.controller && taker.subStateFrames >= hiddenByWipe + reactionFrames;
}

void startShortRunUp(MatchPlayer& taker, ShortKickTask& task)
{
    constexpr float blend = 6;
    match().state.clock.flags &= ~kClockHeld;
    if (const Animation::Sequence* move = shortKickMove(task))
        task.kickFrame =
            AI_playKickOntoBall(taker, *move, task.standFacing, blend, PLAYER_isLeftFooted(taker));
    AITASK_goToStep(taker, ShortKickStep::runUp);
}

void playShortKick(MatchPlayer& taker, const ShortKickTask& task)
{
    constexpr int reportedPower = 50;
    const Vector3 ball = match().ball.position;
    const bool aimedAt =
        task.receiver && MATCHMATH_absWrapTurn(MATCHMATH_heading(ball, PLAYER_getPosition(*task.receiver)) -
                                               task.kick.aim) <= 0.125f;
    const PlayEvent kick = {.player = taker,
                            .subKind = int(task.kick.kind),
                            .value = reportedPower,
                            .team = taker.team->index,
                            .position = ball};
    AITASK_goToStep(taker, ShortKickStep::followThrough);
    EVENT_post(GameEvent::restartTaken);
    AI_startFirstTouch(taker, task.target, task.flightFrames, aimedAt ? task.receiver : PlayerRef(),
                       task.kick.kind);
    EVENT_post(GameEvent::kickMade, kick);
    EVENT_post(GameEvent::shortRestartTaken, kick);
}

void standOverBall(MatchPlayer& taker, ShortKickTask& task)
{
    constexpr std::string_view group = "FREEKICK_MG";
    constexpr float blend = 10;
    if (!MOVEGROUP_isPlaying(taker, group))
        MOVEGROUP_start(taker, group, blend);
    if (!taker.controller)
        CONTROL_switchToTeamController(taker, taker.team->restartController);
    SETPIECE_placeShortTaker(taker, task);
}

void AITASK_shortFreeKick(MatchPlayer& taker)
{
    constexpr int settleFrames = 30;
    constexpr float inPlace = 16;
    MatchState& state = match().state;
    ShortKickTask& task = AITASK_data<ShortKickTask>(taker);
    const bool isRefereeBusy = state.flags & kMatchRefereeBusy;
    const auto step = AITASK_step<ShortKickStep>(taker);
    if (step == ShortKickStep::followThrough ? !AI_isMoveLocked(taker)
                                             : state.playState > PlayState::freeKick)
        return AITASK_finish(taker);
    if (step < ShortKickStep::runUp)
        standOverBall(taker, task);
    switch (step)
    {
    case ShortKickStep::waitForReferee:
        if (isRefereeBusy && !choosesEarly(taker))
            return;
        state.restartWaiting = true;
        return AITASK_goToStep(taker, ShortKickStep::decide);
    case ShortKickStep::decide:
        decideKick(taker, task);
        if (!task.decided || isRefereeBusy)
            return;
        state.restartWaiting = false;
        AITASK_goToStep(taker, ShortKickStep::stepToPlace);
        return EVENT_post(GameEvent::setPieceKicked);
    case ShortKickStep::stepToPlace:
        if (taker.subStateFrames >= settleFrames && AI_distanceToTarget(taker) < inPlace)
            startShortRunUp(taker, task);
        return;
    case ShortKickStep::runUp:
        if (taker.subStateFrames >= task.kickFrame)
            playShortKick(taker, task);
        return;
    case ShortKickStep::followThrough:
        return;
    }
}

void abandonShortKick(MatchPlayer& taker)
{
    BALL_clearPossessor(taker);
}

const TaskRegistration kShortFreeKickTask(Task::shortFreeKick,
                                          {.run = AITASK_shortFreeKick, .leave = abandonShortKick});

} // namespace

void AI_startShortFreeKick(MatchPlayer& taker)
{
    MatchState& state = match().state;
    AITASK_start(taker, Task::shortFreeKick);
    ShortKickTask& task = AITASK_data<ShortKickTask>(taker);
    task.startAim = MATCHMATH_heading(match().ball.position, TEAM_attackedGoal(*taker.team));
    task.kick = {.aim = task.startAim};
    state.clock.flags |= kClockHeld;
    BALL_setPossessor(taker, Touch::plain);
    state.marker.taker = state.restartPlayer = taker;
    SETPIECE_placeShortTaker(taker, task);
    AI_placeStanding(taker, ACTOR_of(taker).getMoveTarget(), task.standFacing);
    taker.team->restartController++;
    EVENT_post(GameEvent::setPieceTakerReady);
    AITASK_shortFreeKick(taker);
}

void AI_startKickTakerTask(MatchPlayer& keeper)
{
    AI_startShortFreeKick(keeper);
    BALL_setPossessor(keeper, Touch::controlled);
}

void SETPIECE_aimPoint(MatchPlayer& taker, float power)
{
    constexpr float leastApex = 128, apexRange = 400, goalKickApexRange = 480;
    ShortKickTask* task = undecidedKickOf(taker);
    if (!task)
        return;
    const bool goalKick = match().state.playState == PlayState::goalKick;
    decideOnReceiver(taker, *task, (goalKick ? kGoalKickRange : kLoftedRange).distanceAt(power));
    task->kick.kind = KickKind::lofted;
    task->kick.power = power;
    task->flightFrames = BALL_framesForLob(match().ball.position, task->target,
                                           leastApex + (goalKick ? goalKickApexRange : apexRange) * power);
}

void SETPIECE_lobAimPoint(MatchPlayer& taker, float power)
{
    ShortKickTask* task = undecidedKickOf(taker);
    if (!task)
        return;
    decideOnReceiver(taker, *task, kGroundPassRange.distanceAt(power));
    task->kick.kind = KickKind::groundPass;
    task->kick.power =
        kGroundPassRange.powerFor(MATCHMATH_planarDistance(match().ball.position, task->target));
    task->flightFrames = SETPIECE_groundPassFrames(task->kick.power);
}

float SETPIECE_shortFreeKickAngle(const MatchPlayer& player)
{
    return player.task == Task::shortFreeKick ? player.taskScratch.as<ShortKickTask>().kick.aim : 0;
}
