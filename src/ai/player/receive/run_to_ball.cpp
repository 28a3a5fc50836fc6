#include "ai/player/receive/run_to_ball.h"

#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/header_duel.h"
#include "ai/player/receive/kick_moves.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/pass_planning.h"
#include "ai/player/receive/reception.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/space/space.h"
#include "ai/team/tactics/one_two.h"
#include "anim/match_animation.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/marking_node.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/core/movement.h"

using namespace Animation;

// Returns the frames until a high ball falls to a standing player's chest, unless it bounces before that.
static std::optional<int> framesUntilChestHigh()
{
    constexpr int firstFrame = 5, lastFrame = 299;
    constexpr float chest = 80;
    bool wasAbove = false;
    for (int frame = firstFrame; frame <= lastFrame; frame++)
    {
        const BallForecast then = BALL_predictPositionEx(frame, Extend::yes);
        if (!then.known || then.flags & (kPathGround | kPathRolling | kPathAtRest))
            break;
        if (wasAbove && then.position.y < chest)
            return frame;
        wasAbove |= then.position.y > chest;
    }
    return {};
}

bool AI_planReceptionMove(MatchPlayer& player, int frames)
{
    constexpr float arrivalSpeed = 3, contestedAbove = 62, highest = 105;
    if (frames == 0 && (frames = framesUntilChestHigh().value_or(0)) == 0)
        return false;
    const Vector3 point = BALL_predictPosition(frames, Extend::yes);
    const float facing = MATCHMATH_heading(point, match().ball.position);
    const ControlMove trap = AI_standingTrapFor(point.y);
    if (!trap || point.y > highest || !FIELD_isOnPitch(point))
        return false;
    const auto run = AI_buildTargetedMove(player, {trap.startFor(point, facing), facing, arrivalSpeed});
    if (!run || run->getDuration() - 1 > float(frames - trap.frames))
        return false;
    const int meetFrame = match().state.clock.frame + frames;
    AI_awaitBall(player, run, {meetFrame, point, facing});
    if (point.y > contestedAbove)
        AI_findHeaderContest(player, nullptr);
    AI_announceReception(player, meetFrame, point);
    return true;
}

// Tells whether a slow ball lies at the player's feet.
static bool hasBallAtFeet(const MatchPlayer& player)
{
    constexpr float near = 25, slow = 3;
    const BallState& ball = match().ball;
    return BALL_getMaxHeight() < kGroundBallHeight && ball.horizontalSpeed < slow &&
           PLAYER_distanceTo(player, ball.position) < near;
}

bool AI_isHeldByStop(const MatchPlayer& player)
{
    const auto* const move = ACTOR_of(player).currentNode().as<SequenceInstance>();
    const SequenceEvent* const contact =
        move ? move->getSequence().findEvent(EventKind::ballContact) : nullptr;
    return contact && move->getTime() >= float(contact->frame) &&
           move->getSequence().successorLink.speed <= 0 && CONTROL_getRunDirection(player.controller) &&
           hasBallAtFeet(player);
}

static void startMarkingRun(MatchPlayer& player, int horizon)
{
    constexpr float running = 3, blend = 10;
    constexpr int leeway = 6;
    const VORNActor& actor = ACTOR_of(player);
    // A trap would push the ball on the way that he faces. A person's player goes where he is steered.
    if (player.controller && hasBallAtFeet(player))
        return AI_runOnWithBall(player, actor.getSpeed(), actor.getPhase());
    // The node holds back the start of the trap, which comes before the meeting.
    const int notBefore = std::max(horizon - AI_controlMove("J_TRAP_CP").frames - leeway, 0);
    AI_playBallNode(player,
                    ANIM_allocNode<MarkingNode>(player, actor.getSpeed(), actor.getPhase(), float(notBefore)),
                    actor.getSpeed() > running ? actor.getNodeFacing() : actor.getFacing(), blend,
                    AI_footTrapFollowUp(player));
}

static void AI_receptionCallback(Actor&, NodeChange&, int number)
{
    MatchPlayer& player = *PlayerRef::fromNumber(number);
    if (player.task == Task::receiveBall && !AI_planReceptionMove(player, 0))
        startMarkingRun(player, 0);
}

// A high ball to nobody in particular is chased, not waited for. A kick advances the count by two, or by
// three when its aim is corrected.
static bool isUnaimedLoft()
{
    const int kicks = match().ball.kickCount - match().ball.lastUnaimedLoftKick;
    return match().ball.lastUnaimedLoftKick != 0 && (kicks == 2 || kicks == 3);
}

static void setOffForBall(MatchPlayer& player, int horizon)
{
    constexpr int longHorizon = 50;
    constexpr float usualPace = 1.2f, paceOnCourse = 2, moving = 2.4f, onCourse = 0.125f;
    const VORNActor& actor = ACTOR_of(player);
    float pace = usualPace, distance = match().pitch.length;
    if (horizon >= longHorizon)
    {
        distance = PLAYER_distanceTo(player, BALL_predictPosition(horizon, Extend::yes));
        if (actor.getSpeed() > moving &&
            MATCHMATH_absWrapTurn(PLAYER_angleToBall(player) - actor.getNodeFacing()) < onCourse)
            pace = paceOnCourse;
    }
    const bool hasTimeToSpare = float(horizon) * pace > distance;
    if (!isUnaimedLoft() && (horizon < longHorizon || hasTimeToSpare) &&
        AI_planReceptionMove(player, horizon))
        return;
    startMarkingRun(player, hasTimeToSpare ? int(distance / pace) : horizon);
}

void AI_startReception(MatchPlayer& player, int horizon)
{
    if (const PlayerRef runner = ONETWO_runner();
        ONETWO_isRunning() && runner && runner != player && runner->team == player.team)
        return;
    AI_clearPartnerLinks(player);
    const ReceivePlan* before = AI_receivePlan(player);
    const KickPlan kick = before ? before->kick : KickPlan();
    ReceivePlan* plan = AI_enterReceiveTask(player);
    if (!plan)
        return;
    plan->kick = kick;
    plan->kick.started = false;
    plan->kick.planFrame = match().state.clock.frame;
    match().ball.controlPlayer = player;
    CONTROL_giveControlToPlayer(player);
    if (AI_mustFinishMove(player))
        ACTOR_of(player).setFollowUp({AI_receptionCallback, PlayerRef(player).number()});
    else
        setOffForBall(player, horizon);
}

// --- The end of a run

// Returns how far the player must be slid for the trap, started now, to meet the ball.
static float slideForTrap(const MatchPlayer& player, const ControlMove& trap, float heading)
{
    return PLAYER_distanceTo(player,
                             trap.startFor(BALL_predictPosition(trap.frames - 1, Extend::yes), heading));
}

// Tells whether the ball will be low enough for this foot trap, if it starts now.
static bool meetsLowBall(const ControlMove& trap)
{
    return BALL_predictPosition(trap.frames - 1, Extend::yes).y < kGroundBallHeight;
}

// Returns the trap that takes a rolling ball along to the side, if the player wants to turn that far.
static ControlMove turningFootTrap(const MatchPlayer& player, float wantedFacing, float heading)
{
    constexpr float straight = 0.0625f, eighth = 0.1875f, quarter = 0.3125f, fastestSlide = 2.5f;
    const float turn = MATCHMATH_absWrapTurn(wantedFacing - heading);
    const Sequence* trap = ANIM_findSequence(turn < eighth    ? "J_FOOT_TRAP_45"
                                             : turn < quarter ? "J_FOOT_TRAP_90"
                                                              : "J_FOOT_TRAP_135");
    if (turn <= straight || !trap)
        return {};
    const ControlMove move = AI_controlMove(
        AI_turnIsNegative(player, wantedFacing) ? trap : trap->bank->getChainEntry(trap->id, 1));
    // These traps last longer than the one that the run was timed for, so a fast ball may be out of reach.
    const bool fits =
        meetsLowBall(move) && slideForTrap(player, move, heading) <= fastestSlide * float(move.frames);
    return fits ? move : ControlMove();
}

static ControlMove chooseRunningTrap(const MatchPlayer& player, float wantedFacing, float heading)
{
    if (const ControlMove turning = turningFootTrap(player, wantedFacing, heading))
        return turning;
    const float turn = MATCHMATH_wrapTurn(wantedFacing - heading);
    const ControlMove running = AI_controlMoveForBall("J_TRAP_CP", turn);
    const NodeRef<> own = ACTOR_of(player).currentNode().makeSuccessor();
    if (!own || own->getKind() != NodeKind::sequence)
        return running;
    // The run proposes a short foot trap for a ball that is very near, however high it bounces.
    if (const ControlMove close = AI_controlMove(own->getItem()); meetsLowBall(close))
        return close;
    const ControlMove standing = AI_controlMoveForBall("S_TRAP_CP", turn);
    return slideForTrap(player, standing, heading) < slideForTrap(player, running, heading) ? standing
                                                                                            : running;
}

static void AI_chooseFootTrap(Actor&, NodeChange&, int number)
{
    constexpr int freshPlanFrames = 40;
    MatchPlayer& player = *PlayerRef::fromNumber(number);
    ReceivePlan* plan = AI_receivePlan(player);
    if (!plan || plan->kickCount != match().ball.kickCount)
        return;
    AI_safetyKick(player, false);
    // The computer decides anew. What a person has asked for stays, also if the ball has bounced past him
    // once.
    if (!player.controller && match().state.clock.frame - plan->kick.planFrame >= freshPlanFrames)
        plan->kick.planned = false;
    if (plan->kick.planned && AI_tryFirstTimeMove(player))
        return BALL_setPossessor(player, Touch::plain);
    const float heading = ACTOR_of(player).getNodeFacing();
    if (!AI_startTrap(player, chooseRunningTrap(player, plan->wantedFacing, heading), heading))
        AI_abortReception(player);
}

FollowUp AI_footTrapFollowUp(const MatchPlayer& player)
{
    return {AI_chooseFootTrap, PlayerRef(player).number()};
}

// --- Danger

// Tells whether the point is in front of the goal at that end, no farther than these margins from its mouth.
static bool isAtGoalMouth(Vector3 point, int end, float depth, float beside)
{
    return FIELD_isInHalf(end, point.z) && std::fabs(point.z) > match().pitch.halfLength - depth &&
           std::fabs(point.x) < PitchModel::kGoalMouthHalfWidth + beside;
}

static void clearToTouchLine(MatchPlayer& player, Vector3 from)
{
    constexpr float length = 1600;
    const Vector3 target = {from.x + std::copysign(length, from.x), 0, from.z};
    AI_receivePlan(player)->kick.planned = false;
    AI_startLoftedKick(player, target, AI_loftFrames(from, target));
}

void AI_safetyKick(MatchPlayer& player, bool force)
{
    constexpr int lookAhead = 18, passFrames = 60;
    constexpr float near = 160, dangerZone = 144, bouncing = 16, edge = 48, sharpTurn = 0.25f;
    constexpr float widestTurn = 0.375f, passLength = 320;
    const ReceivePlan* plan = AI_receivePlan(player);
    const Vector3 point = BALL_predictPosition(lookAhead, Extend::yes);
    if (!plan || plan->kick.started || player.isKeeper() || PLAYER_distanceTo(player, point) > near)
        return;
    const int end = player.team->defendedEnd;
    if (isAtGoalMouth(point, end, dangerZone, dangerZone))
        return clearToTouchLine(player, point);

    const float facing = PLAYER_getFacing(player), turn = MATCHMATH_wrapTurn(plan->wantedFacing - facing);
    const PlayerRef previous = match().ball.previousPossessor;
    if (BALL_getMaxHeight() > bouncing && !FIELD_isInPenaltyArea(point, end) &&
        (force || !AI_isInsidePitch(point, edge)) && std::fabs(turn) > sharpTurn &&
        (!previous || previous->team == player.team))
        AI_startGroundPass(player,
                           PLANE_offset(PLAYER_getPosition(player), passLength,
                                        facing + std::clamp(turn, -widestTurn, widestTurn)),
                           passFrames);
}

bool AI_isDangerousBall(const MatchPlayer& player, Vector3 position, float moveDirection)
{
    constexpr int soon = 30, verySoon = 15;
    constexpr float mouthDepth = 96, besidePost = 32, bouncing = 16, opponentsPace = 12;
    const BallState& ball = match().ball;
    const int outFrame = ball.path.marks[PathMark::leftPitch], frames = outFrame - ball.pathBase;
    if (outFrame < 0 || frames < 1 || frames > soon)
        return false;
    const int end = player.team->defendedEnd;
    const bool runsAtOwnGoal = (MATCHMATH_absWrapTurn(moveDirection) < 0.25f) == (end == 1);
    if (runsAtOwnGoal && (isAtGoalMouth(position, end, mouthDepth, besidePost) ||
                          isAtGoalMouth(ball.position, end, mouthDepth, besidePost)))
        return true;
    if (!ball.previousPossessor || ball.previousPossessor->team == player.team ||
        (BALL_getMaxHeight() < bouncing && frames > verySoon))
        return false;
    const PlayerRef rival = AISPACE_ownerAtPlayer(player);
    return !rival || float(frames) <= PLAYER_distanceTo(*rival, ball.position) / opponentsPace;
}

bool AI_isAheadOnBallLine(const MatchPlayer& player, const MatchPlayer& opponent)
{
    constexpr float widestAngle = 22 / 360.0f, near = 80;
    const Vector3 own = PLAYER_getPosition(player), other = PLAYER_getPosition(opponent);
    const Vector3 ball = match().ball.position;
    return MATCHMATH_absWrapTurn(MATCHMATH_heading(own, other) - PLAYER_angleToBall(player)) <= widestAngle &&
           MATCHMATH_octagonalDistance(own, other) < near &&
           VEC3_distance(other, ball) < VEC3_distance(own, ball);
}
