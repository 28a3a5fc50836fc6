// Task::receiveBall: the whole of a possession, from the run to the ball over the first touch and the dribble
// to the touch that plays it away. A player for whom no kick is planned when the ball arrives traps it.

#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/header_duel.h"
#include "ai/player/receive/intent.h"
#include "ai/player/receive/kick_moves.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/reception.h"
#include "ai/player/receive/run_to_ball.h"
#include "ai/player/receive/touch.h"
#include "ai/player/tackle/shield.h"
#include "ai/player/tackle/side_jostle.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/levels.h"
#include "anim/match_animation.h"
#include "match/ball/predict.h"
#include "match/body/dribble_node.h"
#include "match/body/marking_node.h"
#include "match/control/handover.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "system/random.h"

using namespace Animation;

namespace
{

int framesUntil(int frame)
{
    return frame - match().state.clock.frame;
}

bool waitsToKick(const ReceivePlan& plan)
{
    return plan.kick.planned && !plan.kick.started;
}

// --- Running to the ball

// Tells whether the runner can take the ball along in his stride, without a trap.
bool canRunOnWithBall(const MatchPlayer& player, const ReceivePlan& plan)
{
    constexpr int lookAhead = 10;
    constexpr float near = 128, widestTurn = 0.1875f, slowBall = 8, sameWay = 1 / 12.0f, running = 5;
    const VORNActor& actor = ACTOR_of(player);
    const BallState& ball = match().ball;
    return BALL_getMaxHeight() < kGroundBallHeight && actor.getSpeed() > running &&
           PLAYER_distanceTo(player, BALL_predictPosition(lookAhead, Extend::yes)) < near &&
           MATCHMATH_absWrapTurn(plan.wantedFacing - actor.getFacing()) < widestTurn &&
           (ball.horizontalSpeed < slowBall ||
            MATCHMATH_absWrapTurn(ball.heading - actor.getNodeFacing()) < sameWay);
}

void chaseBall(MatchPlayer& player, ReceivePlan& plan, MarkingNode& run)
{
    constexpr float never = 10000;
    if (const PlayerRef rival = AI_teamReceiver(player.team->opponent->index);
        rival && ACTOR_of(*rival).isDribbling() && !player.isKeeper() && AI_isAheadOnBallLine(player, *rival))
    {
        match().ball.controlPlayer = rival;
        return AITASK_startTackleJostle(player, *rival);
    }
    run.setSpeedLimit(PLAYER_getSprintSpeed(player));
    plan.touchFrame = match().state.clock.frame + int(std::min(run.getMeetTime(), never));
    if (run.getMeetTime() == kEndless) // the run has only just begun
        return;
    const Vector3 point = run.getMeetPoint();
    if (AI_announceReception(player, plan.touchFrame + run.getContactEvent().frame, point) != player ||
        !FIELD_isOnPitch(point) || player.isKeeper())
        run.setNotBefore(0);
    if (canRunOnWithBall(player, plan))
        AI_runOnWithBall(player, PLAYER_getSpeed(player), ACTOR_of(player).getPhase());
}

// Tells whether the receiver goes to meet a pass instead of waiting for it. A hard one comes soon enough, and
// would be past him before a new run had brought him into its path.
bool comesToMeetPass(const ReceivePlan& plan)
{
    constexpr float hardPass = 12;
    return plan.onCourse && !plan.awaitsKick && match().ball.horizontalSpeed < hardPass;
}

// A receiver who is eager for the ball does not keep to a planned run while the ball is still far away.
bool leavesPlannedRun(const MatchPlayer& player, const ReceivePlan& plan)
{
    constexpr float behind = 5 / 12.0f;
    constexpr int lateWithBallBehind = 60, late = 20;
    const float turn = MATCHMATH_absWrapTurn(PLAYER_angleToBall(player) - ACTOR_of(player).getNodeFacing());
    return comesToMeetPass(plan) &&
           framesUntil(plan.arrivalFrame) > (turn > behind ? lateWithBallBehind : late);
}

void stepRunToBall(MatchPlayer& player, ReceivePlan& plan)
{
    AnimNode& node = ACTOR_of(player).currentNode();
    if (auto* run = node.as<MarkingNode>())
        return chaseBall(player, plan, *run);
    if (AI_isHeldByStop(player))
        return AI_runOnWithBall(player, PLAYER_getSpeed(player), ACTOR_of(player).getPhase());
    // Otherwise he runs to a planned point, finishes a move, or has lost a duel and waits to be dismissed.
    if (node.getKind() == NodeKind::targetedMove
            ? leavesPlannedRun(player, plan)
            : !AI_mustFinishMove(player) && !AI_contestPartnerPlan(player))
        AI_startReception(player);
}

// --- Standing

// Turns a waiting player, a little in each frame, to the facing in which his next move starts.
void turnToStandFacing(const MatchPlayer& player, const ReceivePlan& plan)
{
    constexpr float rate = 0.03f;
    const float facing = PLAYER_getFacing(player);
    ACTOR_of(player).setFacing(
        MATCHMATH_wrapTurn(facing + std::clamp(MATCHMATH_wrapTurn(plan.standFacing - facing), -rate, rate)));
}

void stepWaitForMove(MatchPlayer& player, const ReceivePlan& plan)
{
    constexpr float blend = 9; // frames: he may have to turn right round
    if (const Sequence* stand = ANIM_findSequence("TRAP_STAND"))
        ACTOR_of(player).playSequence(*stand, PLAYER_getFacing(player), blend);
    AITASK_goToStep(player, plan.afterWait);
}

// Returns the trap if it is time to start it.
ControlMove findDueTrap(const MatchPlayer& player, ReceivePlan& plan)
{
    const float turn = MATCHMATH_wrapTurn(plan.wantedFacing - plan.standFacing);
    const bool rolling = AITASK_step<ReceiveStep>(player) == ReceiveStep::groundTrapStand;
    // The traps for a rolling ball differ in length. One that should have begun already is not changed to.
    if (const ControlMove wanted = rolling ? AI_standingGroundTrap(turn) : AI_controlMove("S_TRAP_CP");
        !plan.trapMove || framesUntil(plan.meetFrame) + 1 >= wanted.frames)
    {
        plan.trapMove = wanted.item;
        plan.touchFrame = plan.meetFrame + 1 - wanted.frames;
    }
    if (framesUntil(plan.touchFrame) > 0)
        return {};
    const int frames = AI_controlMove(plan.trapMove.get()).frames;
    return AI_controlMove(plan.trapMove.get(), BALL_predictPosition(frames - 1, Extend::yes).y, turn);
}

void stepTrapStand(MatchPlayer& player, ReceivePlan& plan)
{
    constexpr float lowBall = 64, farBall = 160;
    turnToStandFacing(player, plan);
    if (comesToMeetPass(plan) && BALL_getMaxHeight() < lowBall &&
        PLAYER_distanceTo(player, match().ball.position) > farBall)
        return AI_startReception(player);
    if (plan.awaitsKick)
        return;
    AI_safetyKick(player, false);
    if (waitsToKick(plan) && AI_tryControlPointMove(player))
        return;
    const ControlMove trap = findDueTrap(player, plan);
    if (framesUntil(plan.touchFrame) > 0)
        return;
    AI_dismissContestPartner(player, {});
    if (!AI_startTrap(player, trap, plan.standFacing))
        return AI_abortReception(player);
    // A person's late press is answered after the trap, with the next touch.
    if (player.controller)
        plan.kick.planFrame = match().state.clock.frame;
    else
        plan.kick.planned = false;
}

void stepContest(MatchPlayer& player, ReceivePlan& plan)
{
    if (!AI_contestPartnerPlan(player) || framesUntil(plan.meetFrame) < 0)
        return AI_abortReception(player);
    turnToStandFacing(player, plan);
    if (AITASK_step<ReceiveStep>(player) == ReceiveStep::contestStarts)
        return AI_startHeaderJostle(player);
    CONTROL_giveControlToPlayer(player);
    if (waitsToKick(plan) && !plan.awaitsKick)
        AI_tryControlPointMove(player);
}

// --- Dribbling and kicking

bool standsOverBall(const MatchPlayer& player, const ReceivePlan& plan)
{
    constexpr int restFrames = 30;
    const auto* node = ACTOR_of(player).currentNode().as<DribbleNode>();
    return node && match().ball.horizontalSpeed <= 0 && plan.wantedSpeed <= 0 && !plan.kick.planned &&
           BALL_framesSinceKick() > restFrames && node->getActiveInput()->getKind() == NodeKind::moveGroup;
}

void stepDribble(MatchPlayer& player, ReceivePlan& plan)
{
    // A kicking move reaches the ball only during a part of each stride, and he may have to turn first.
    constexpr int longestSearch = 120;
    if (!ACTOR_of(player).isDribbling())
        return AI_endReceiveTask(player, 0);
    CONTROL_giveControlToPlayer(player);
    if (plan.feint.active && framesUntil(plan.feint.frame) <= 0)
    {
        player.lastFeintFrame = match().state.clock.frame;
        plan.feint.active = false;
    }
    AI_steerDribble(player);
    match().state.receptionStarting = false;
    if (waitsToKick(plan) && !AI_tryFirstTimeMove(player) &&
        -framesUntil(plan.kick.planFrame) > longestSearch)
        AI_abortReception(player);
}

void stepKickChosen(MatchPlayer& player, ReceivePlan& plan)
{
    if (ACTOR_of(player).isPlayingSequence())
        turnToStandFacing(player, plan);
    if (framesUntil(plan.touchFrame) > 0 || !AI_resolveContest(player))
        return;
    const ChosenKickMove& chosen = plan.kickMove;
    const int frames = AI_controlMove(chosen.item.get()).frames;
    const Vector3 ball = BALL_predictPosition(frames, Extend::yes);
    const ControlMove move = AI_controlMove(chosen.item.get(), ball.y, chosen.direction, chosen.mirror);
    AI_dismissContestPartner(player, move,
                             move.startFor(ball, plan.standFacing) - PLAYER_getPosition(player));
    AI_startControlMove(player, move, plan.standFacing);
    if (plan.headerKind != CrossKind::plain)
        EVENT_post(GameEvent::headerPlanned);
    if (plan.missesBall)
        AI_abortReception(player);
}

// Tells whether a player who has been asked for a diving header or a volley goes for it too early.
bool mistimesHeader(const MatchPlayer& player, const ReceivePlan& plan)
{
    constexpr int leastPercent = 20;
    if (player.team->humanControllers > 0)
        return plan.headerKind != CrossKind::overheadKick &&
               framesUntil(plan.touchFrame) >= kTooEarlyForHeader;
    return RAND_percent() <
           DIFFICULTY_value(DifficultyColumn::cpuBadShotPercent, player.team->index) / 2 + leastPercent;
}

void stepHeaderChosen(MatchPlayer& player, ReceivePlan& plan)
{
    constexpr float widestAngle = 25 / 360.0f;
    KickPlan& kick = plan.kick;
    if (!waitsToKick(plan) || kick.kind != KickKind::shot)
    {
        if (framesUntil(plan.touchFrame) <= 0)
            AI_startReception(player);
        return;
    }
    kick.started = true;
    plan.missesBall = mistimesHeader(player, plan);
    if (plan.missesBall)
        plan.touchFrame = match().state.clock.frame;
    kick.direction = MATCHMATH_wrapTurn(
        plan.standFacing +
        std::clamp(MATCHMATH_wrapTurn(kick.direction - plan.standFacing), -widestAngle, widestAngle));
    AITASK_goToStep(player, ReceiveStep::kickChosen);
}

void runReceiveStep(MatchPlayer& player, ReceivePlan& plan)
{
    const auto isAt = [&](ReceiveStep step)
    { return player.task == Task::receiveBall && AITASK_step<ReceiveStep>(player) == step; };
    if (isAt(ReceiveStep::runToBall))
        return stepRunToBall(player, plan);
    if (isAt(ReceiveStep::dribble))
        return stepDribble(player, plan);
    if (isAt(ReceiveStep::kickRunning) && framesUntil(plan.touchFrame) <= 0)
        return AI_performTouch(player, plan);

    // Each of these steps may lead to a later one, which then runs in the same frame.
    if (isAt(ReceiveStep::waitForMove) && framesUntil(plan.waitFrame) <= 0)
        stepWaitForMove(player, plan);
    if (isAt(ReceiveStep::contestStarts) || isAt(ReceiveStep::contest))
        stepContest(player, plan);
    if (isAt(ReceiveStep::trapStand) || isAt(ReceiveStep::groundTrapStand))
        stepTrapStand(player, plan);
    if (isAt(ReceiveStep::headerChosen))
        stepHeaderChosen(player, plan);
    if (isAt(ReceiveStep::kickChosen))
        stepKickChosen(player, plan);
}

bool isPossessionOver(const MatchPlayer& player, const ReceivePlan& plan)
{
    const PlayState play = match().state.playState;
    const bool waitedInVain = plan.awaitsKick && framesUntil(plan.meetFrame) < 0;
    return plan.kickCount != match().ball.kickCount || waitedInVain || play == PlayState::stoppage ||
           play == PlayState::foulCalled || (play == PlayState::afterGoal && !player.controller);
}

void leaveReceiveTask(MatchPlayer& player)
{
    AI_releasePartner(player);
    MOVEGROUP_startDefault(player);
}

const TaskRegistration kReceiveBallTask(Task::receiveBall, {.run = AITASK_receiveBall,
                                                            .leave = leaveReceiveTask,
                                                            .reset = AI_releasePartner});

} // namespace

void AITASK_receiveBall(MatchPlayer& player)
{
    constexpr float autoShotPower = 0.5f;
    ReceivePlan& plan = AITASK_data<ReceivePlan>(player);
    if (isPossessionOver(player, plan))
        return AI_abortReception(player);
    if (plan.touchCount == 0)
    {
        plan.incomingSpeed = VEC3_length(match().ball.velocity);
        plan.incomingFlags = match().ball.kickFlags;
    }
    if (!AI_steerBallHolder(player))
        return;
    if (standsOverBall(player, plan))
        return AI_startShield(player, ShieldMode::holder);
    if (plan.autoShotFrame == match().state.clock.frame && player.controller && !plan.kick.planned)
        AI_startPoweredKick(player, TEAM_attackHeading(*player.team), autoShotPower);
    runReceiveStep(player, plan);
}
