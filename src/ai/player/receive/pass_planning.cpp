#include "ai/player/receive/pass_planning.h"

#include "ai/player/receive/header_duel.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/lead_point.h"
#include "ai/player/receive/reception.h"
#include "ai/player/receive/run_to_ball.h"
#include "ai/player/tackle/jostle.h"
#include "ai/player/tackle/shield.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/tactics/one_two.h"
#include "match/assist/interception.h"
#include "match/assist/receiver_rating.h"
#include "match/ball/predict.h"
#include "match/control/handover.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "system/random.h"

using namespace Animation;

float AI_randomFraction()
{
    return float(RAND_next16() % 10001) * 0.0001f;
}

bool AI_canBeCalledToBall(const MatchPlayer& player)
{
    return !AITASK_isOutOfPlay(player.task) && !AI_mustFinishMove(player) && player.task != Task::shield &&
           player.task != Task::jostleTest;
}

ControlMove AI_standingTrapFor(float height)
{
    return height < kGroundBallHeight ? AI_standingGroundTrap(0) : AI_controlMove("S_TRAP_CP", height);
}

// Starts the run of a player who has just entered the task, and notes the meeting in his plan.
static ReceivePlan& runToMeeting(MatchPlayer& player, const NodeRef<TargetedMoveNode>& run,
                                 const BallMeeting& meeting, const ControlMove& move, FollowUp followUp = {})
{
    ReceivePlan& plan = *AI_receivePlan(player);
    AI_playBallNode(player, run, PLAYER_getFacing(player), kControlMoveBlend, followUp);
    plan.meetFrame = meeting.frame;
    plan.meetPoint = meeting.point;
    plan.standFacing = meeting.facing;
    plan.touchFrame = meeting.frame - move.frames;
    plan.waitFrame = match().state.clock.frame + int(run->getDuration());
    CONTROL_giveControlToPlayer(player);
    return plan;
}

void AI_awaitBall(MatchPlayer& player, const NodeRef<TargetedMoveNode>& run, const BallMeeting& meeting)
{
    ReceivePlan& plan = runToMeeting(player, run, meeting, AI_standingTrapFor(meeting.point.y));
    plan.afterWait =
        meeting.point.y < kGroundBallHeight ? ReceiveStep::groundTrapStand : ReceiveStep::trapStand;
    AITASK_goToStep(player, ReceiveStep::waitForMove);
}

namespace
{

// A pass that is being planned.
struct PlannedPass
{
    MatchPlayer& passer;
    ReceivePlan& plan;
    KickPlan& kick;
    Vector3 from; // where the ball is kicked

    int meetFrame() const { return plan.touchFrame + kick.frames; }
    // Returns the frames that the receiver has before he must start that move.
    int framesBefore(const ControlMove& move) const
    {
        return meetFrame() - move.frames - match().state.clock.frame;
    }
};

// Aims the pass at the spot where the receiver comes to a halt.
void AI_planTrapPoint(PlannedPass& pass)
{
    constexpr float framesToStop = 2.5f, lowestLob = 60, lobSpread = 20; // 2.5 frames for each unit of speed
    KickPlan& kick = pass.kick;
    const VORNActor& actor = ACTOR_of(*kick.receiver);
    const float stopping = framesToStop * actor.getSpeed();
    const Vector3 halt = FIELD_clampToPitch(actor.predictPosition(stopping / 2));
    const bool lofted = kick.kind == KickKind::lofted;
    const float height = lofted ? lowestLob + lobSpread * AI_randomFraction() : 0;
    const ControlMove trap = AI_standingTrapFor(height);
    kick.target = AI_isLockedInJostle(*kick.receiver)
                      ? AI_getShieldTrapPoint(*kick.receiver)
                      : PLANE_offset({halt.x, height, halt.z}, trap.reach.distance,
                                     MATCHMATH_heading(halt, pass.from) + trap.reach.heading);
    kick.frames = lofted ? AI_loftFrames(pass.from, kick.target)
                         : AI_passFrames(MATCHMATH_planarDistance(pass.from, kick.target), pass.from);
    kick.frames = std::max(kick.frames, int(stopping) + trap.frames);
}

enum class RunLength
{
    full,
    random
};

// Returns the point moved roughly the way the receiver runs, the farther the longer the pass is.
Vector3 AI_pickRunPoint(const PlannedPass& pass, Vector3 point, RunLength length)
{
    constexpr float share = 0.24f, farthest = 320, spread = 0.25f;
    const MatchPlayer& receiver = *pass.kick.receiver;
    float distance = std::min(share * PLAYER_distanceTo(receiver, pass.from), farthest);
    const float direction = ACTOR_of(receiver).getNodeFacing() + (AI_randomFraction() - 0.5f) * spread;
    if (length == RunLength::random)
        distance *= (1 + AI_randomFraction()) / 2;
    const Vector3 moved = PLANE_offset(point, distance, direction);
    return FIELD_isOnPitch(point) ? FIELD_clampToPitch(moved) : moved;
}

float ratePass(const PlannedPass& pass, Vector3 target, int frames)
{
    constexpr float openLane = 0.0625f;
    return ASSIST_rateReceiver(target, pass.from, float(frames), *pass.kick.receiver, openLane);
}

// Tries some points near the receiver's feet, keeps the safest, and returns its rating.
float chooseSafestPoint(PlannedPass& pass)
{
    constexpr int alternatives = 4;
    KickPlan& kick = pass.kick;
    const Vector3 feet = kick.target;
    float best = ratePass(pass, feet, kick.frames);
    for (int i = 0; i < alternatives; i++)
    {
        const Vector3 point = AI_pickRunPoint(pass, feet, RunLength::random);
        const int frames = AI_passFrames(MATCHMATH_planarDistance(pass.from, point), pass.from);
        if (const float rating = ratePass(pass, point, frames); rating >= best)
        {
            best = rating;
            kick.target = point;
            kick.frames = frames;
        }
    }
    return best;
}

// Returns the pass into the receiver's run if it is to be played. Otherwise the plan holds the pass to his
// feet.
std::optional<LeadPoint> AI_decideLeadingPass(PlannedPass& pass)
{
    constexpr float tooNear = 320, ownHalfPenalty = 0.05f, attackBonus = 0.1f;
    const KickPlan& kick = pass.kick;
    const MatchPlayer& receiver = *kick.receiver;
    if ((kick.mode != ReceiverMode::lead && kick.mode != ReceiverMode::decide) ||
        PLAYER_distanceTo(receiver, match().ball.position) < tooNear)
        return {};
    const bool forced = kick.forcing == LeadForcing::lead;
    const LeadPoint lead = AI_computeLeadPoint(
        receiver, AI_controlMove("J_FOOT_TRAP_0"),
        {.from = pass.from, .direction = pass.plan.wantedFacing, .mayRunStraight = !forced, .fast = forced});
    const float toFeet = chooseSafestPoint(pass);
    if (!FIELD_isOnPitch(lead.point))
        return {};
    if (kick.mode == ReceiverMode::lead || forced)
        return lead;
    if (kick.forcing == LeadForcing::toFeet)
        return {};
    const int end = receiver.team->defendedEnd;
    const float z = PLAYER_getPosition(receiver).z;
    const float bias = FIELD_isInHalf(end, z)                       ? -ownHalfPenalty
                       : FIELD_getThird(end, z) == Third::attacking ? attackBonus
                                                                    : 0;
    const bool leads = pass.passer.controller ? AI_humanWantsLead(pass.passer, lead.point, receiver)
                                              : ratePass(pass, lead.point, lead.frames) + bias >= toFeet;
    return leads ? std::optional(lead) : std::nullopt;
}

// Plans a run that takes the ground pass along in that direction. Returns false when the receiver cannot be
// there at the right time.
bool AI_planReceiverRun(PlannedPass& pass, MatchPlayer& receiver, float direction)
{
    constexpr float slowest = 6;
    const KickPlan& kick = pass.kick;
    const ControlMove trap = AI_controlMove("J_TRAP_CP");
    const int frames = pass.framesBefore(trap) + 1;
    // The trap cannot start before the ball is on its way.
    if (!trap || kick.frames <= trap.frames)
        return false;
    const float speed =
        std::min(std::max(PLAYER_getSpeed(receiver), slowest), PLAYER_getSprintSpeed(receiver));
    const auto run = AI_buildTargetedMove(
        receiver, {trap.startFor(kick.target, direction), direction, speed, frames}, "PLAYER_MARKING_MG");
    if (!run || !AI_enterReceiveTask(receiver))
        return false;
    runToMeeting(receiver, run, {pass.meetFrame(), kick.target, direction}, trap,
                 AI_footTrapFollowUp(receiver));
    return true;
}

bool tryLeadingPass(PlannedPass& pass)
{
    const std::optional<LeadPoint> lead = AI_decideLeadingPass(pass);
    if (!lead)
        return false;
    const KickPlan toFeet = pass.kick;
    pass.kick.target = lead->point;
    pass.kick.frames = lead->frames;
    pass.kick.mode = ReceiverMode::lead;
    if (AI_planReceiverRun(pass, *pass.kick.receiver, lead->runDirection))
        return true;
    pass.kick = toFeet;
    return false;
}

// A person's cross comes down between these distances from the goal line. Nearer to it, the goalkeeper
// catches most crosses; farther out, headers at the goal are harmless.
constexpr float kNearestCross = 480, kFarthestCross = 700;

// Returns the point's distance from the goal line that the player's team attacks.
float distanceFromAttackedLine(const MatchPlayer& player, Vector3 point)
{
    return match().pitch.halfLength - point.z * TEAM_forwardSign(*player.team);
}

Vector3 moveIntoCrossRange(const MatchPlayer& passer, Vector3 point)
{
    const float distance = distanceFromAttackedLine(passer, point);
    point.z +=
        (distance - std::clamp(distance, kNearestCross, kFarthestCross)) * TEAM_forwardSign(*passer.team);
    return point;
}

// Plans the diving header or the overhead kick that the cross asks for.
bool AI_tryHeaderOrVolley(PlannedPass& pass)
{
    constexpr float chances[] = {0.5f, 0.6f, 0.7f, 0.8f}, crossSpeed = 30, lobSpeed = 20, runSpeed = 7;
    constexpr float volleyShareForHumans = 0.5f, volleyShare = 0.7f, lowestVolley = 25, volleySpread = 30;
    constexpr float power = 0.6f;
    constexpr int autoShotDelay = 15;
    KickPlan& kick = pass.kick;
    MatchPlayer& receiver = *kick.receiver;
    if (AI_randomFraction() > chances[PLAYER_getAttributeGrade(receiver, Attribute::shotAccuracy)] ||
        !FIELD_isInPenaltyArea(kick.target, 1 - receiver.team->defendedEnd))
        return false;
    const bool dives = kick.crossKind == CrossKind::divingHeader;
    ControlMove move = AI_controlMove(dives ? "DIVE_HEADER" : "S_SHOT_FOOTHH_180");
    if (dives &&
        AI_randomFraction() <= (receiver.team->humanControllers > 0 ? volleyShareForHumans : volleyShare))
        move = AI_controlMove("J_SHOT_CP", lowestVolley + volleySpread * AI_randomFraction());
    if (!move)
        return false;
    const LeadPoint lead = AI_computeLeadPoint(
        receiver, move,
        {.from = pass.from, .direction = pass.plan.wantedFacing, .ballSpeed = dives ? crossSpeed : lobSpeed});
    move =
        AI_controlMove(move.item, move.height, 0,
                       MATCHMATH_wrapTurn(MATCHMATH_heading(pass.from, lead.point) - lead.runDirection) < 0);
    const BallMeeting meeting = {
        pass.plan.touchFrame + lead.frames, {lead.point.x, move.height, lead.point.z}, lead.runDirection};
    const int now = match().state.clock.frame, frames = meeting.frame - move.frames - now;
    const bool isForKeeper =
        pass.passer.controller && distanceFromAttackedLine(pass.passer, lead.point) < kNearestCross;
    const auto run = lead.frames > move.frames && FIELD_isOnPitch(lead.point) && !isForKeeper
                         ? AI_buildTargetedMove(receiver, {move.startFor(lead.point, lead.runDirection),
                                                           lead.runDirection, runSpeed, frames})
                         : nullptr;
    if (!run || !AI_enterReceiveTask(receiver))
        return false;
    kick.target = meeting.point;
    kick.frames = lead.frames;

    ReceivePlan& plan = runToMeeting(receiver, run, meeting, move);
    plan.headerKind = kick.crossKind;
    plan.kickMove = {move.item, 0, move.mirror};
    plan.kick = {.kind = KickKind::shot, .direction = lead.runDirection, .loft = power};
    plan.autoShotFrame = dives ? 0 : now + autoShotDelay;
    AITASK_goToStep(receiver, ReceiveStep::headerChosen);
    return true;
}

// The receiver runs to his spot and stands there. The ball is slowed down if he needs longer.
bool planStandingReception(PlannedPass& pass)
{
    KickPlan& kick = pass.kick;
    MatchPlayer& receiver = *kick.receiver;
    const ControlMove trap = AI_standingTrapFor(kick.target.y);
    const float facing = MATCHMATH_heading(kick.target, pass.from);
    const auto run =
        AI_buildTargetedMove(receiver, {trap.startFor(kick.target, facing), facing, kTrapArrivalSpeed});
    if (!trap || !run || !AI_enterReceiveTask(receiver))
        return false;
    kick.mode = ReceiverMode::toFeet;
    kick.frames += std::max(int(run->getDuration()) - pass.framesBefore(trap), 0);
    kick.frames = std::max(kick.frames, trap.frames);
    AI_awaitBall(receiver, run, {pass.meetFrame(), kick.target, facing});
    if (kick.kind == KickKind::lofted)
        AI_findHeaderContest(receiver, pass.passer);
    return true;
}

bool AI_planReceiverTrap(PlannedPass& pass)
{
    KickPlan& kick = pass.kick;
    AI_planTrapPoint(pass);
    if (kick.deflected || !AI_canBeCalledToBall(*kick.receiver))
        return false;
    if (kick.kind == KickKind::groundPass && pass.from.y < kGroundBallHeight && tryLeadingPass(pass))
        return true;
    if (kick.intoRun)
    {
        const bool isPersonsCross =
            pass.passer.controller && FIELD_isInPenaltyArea(kick.target, 1 - pass.passer.team->defendedEnd);
        kick.target = AI_pickRunPoint(pass, kick.target, RunLength::full);
        if (isPersonsCross)
            kick.target = moveIntoCrossRange(pass.passer, kick.target);
        if (kick.crossKind != CrossKind::plain && AI_tryHeaderOrVolley(pass))
            return true;
    }
    return planStandingReception(pass);
}

// A ground pass into space is run onto by whoever is there first.
bool planRunIntoSpace(PlannedPass& pass)
{
    KickPlan& kick = pass.kick;
    if (kick.kind != KickKind::groundPass || kick.deflected)
        return false;
    const PlayerRef runner = kick.receiver        ? kick.receiver
                             : ONETWO_isRunning() ? ONETWO_runner()
                                                  : ASSIST_findReceiverNearPoint(pass.passer, kick.target);
    if (!runner || runner == pass.passer || runner->isKeeper() || !AI_canBeCalledToBall(*runner) ||
        !AI_planReceiverRun(pass, *runner, PLAYER_angleToPoint(*runner, kick.target)))
        return false;
    kick.receiver = runner;
    return true;
}

} // namespace

void AI_planPassReception(MatchPlayer& passer, ReceivePlan& plan)
{
    KickPlan& kick = plan.kick;
    PlannedPass pass = {passer, plan, kick,
                        BALL_predictPosition(plan.touchFrame - match().state.clock.frame, Extend::yes)};
    const bool toReceiver = kick.receiver && kick.mode != ReceiverMode::none;
    kick.receiverUnplanned = !(toReceiver ? AI_planReceiverTrap(pass) : planRunIntoSpace(pass));
    kick.direction = MATCHMATH_heading(pass.from, kick.target);
    if (kick.receiverUnplanned)
        return;
    AI_receivePlan(*kick.receiver)->awaitsKick = true;
    if (ReceivePlan* challenger = AI_contestPartnerPlan(*kick.receiver))
        challenger->awaitsKick = true;
}
