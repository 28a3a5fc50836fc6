#include "ai/team/decide/execute.h"

#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/reach.h"
#include "ai/player/tasks/forward_run.h"
#include "ai/team/decide/long_balls.h"
#include "ai/team/decide/shot_aim.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/levels.h"
#include "ai/team/space/space.h"
#include "match/assist/kick_request.h"
#include "match/assist/lob_receiver.h"
#include "match/assist/pass_target.h"
#include "match/assist/shot.h"
#include "match/ball/predict.h"
#include "match/ball/tables.h"
#include "match/control/stick.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "system/random.h"

namespace
{

// --- dribbles

void setSprinting(MatchPlayer& holder, bool sprinting)
{
    if (ReceivePlan* plan = AI_receivePlan(holder))
        plan->sprint = sprinting;
}

void CPUAI_requestDribble(const MatchPlayer& holder, float direction)
{
    holder.team->designatedReceiver = nullptr;
    match().decision.dribble.direction = direction;
}

// He turns his back on a near challenger, and otherwise moves towards the goal.
float CPUAI_holdDirection(const OptionContext& context)
{
    constexpr float challengerNear = 400;
    if (context.challengerDistance < challengerNear && AI_isWellInsidePitch(context.view.reference))
        return MATCHMATH_wrapTurn(context.view.opponents[context.challenger->slot].direction + 0.5f);
    const PlayerRef keeper = TEAM_getGoalkeeper(context.holder.team->opponent->index);
    return PLAYER_angleToPoint(context.holder, keeper ? PLAYER_getPosition(*keeper) : context.goal);
}

// During a bad-dribble spell every kind of dribble is played as a plain one.
void executeDribble(MatchPlayer& holder, const OptionContext& context, const CpuOption& option)
{
    const DribbleKind kind = match().decision.badDribbleSpell ? DRIBBLE_PLAIN : option.dribble;
    setSprinting(holder, kind == DRIBBLE_SPRINT);
    if (kind == DRIBBLE_KNOCK)
        AI_requestDribbleTurn(holder, option.direction);
    CPUAI_requestDribble(holder, kind == DRIBBLE_HOLD ? CPUAI_holdDirection(context) : option.direction);
}

// --- shots

bool CPUAI_shouldChip(const OptionContext& context)
{
    constexpr float nearestKeeper = 150, farthestKeeper = 300, leastDistance = 700;
    constexpr int percent = 20;
    const PlayerRef keeper = TEAM_getGoalkeeper(context.holder.team->opponent->index);
    if (!keeper || keeper->task != Task::keeperCharge)
        return false;
    const float distance = context.view.opponents[keeper->slot].distance;
    return distance > nearestKeeper && distance < farthestKeeper && RAND_percent() <= percent &&
           context.view.shot.goal.distance >= leastDistance;
}

void CPUAI_executeChipShot(MatchPlayer& holder, Vector3 goal)
{
    constexpr int leastPercent = 40, mostPercent = 60; // of full power
    const int percent = leastPercent + RAND_next16() % (mostPercent - leastPercent + 1);
    ASSIST_startChip(holder, PLAYER_angleToPoint(holder, goal), float(percent) / 100);
}

void CPUAI_executeShotOption(MatchPlayer& holder, const OptionContext& context)
{
    const ShotAim aim = CPUAI_aimShot(holder, false);
    const Vector3 reference = context.view.reference;
    const Vector3 from = std::fabs(reference.z) > match().pitch.halfLength ? context.position : reference;
    if (CPUAI_shouldChip(context))
        CPUAI_executeChipShot(holder, context.goal);
    else
        AI_startPoweredKick(holder, MATCHMATH_heading(from, {aim.x, 0, context.goal.z}), aim.power);
}

// --- high balls

// Returns the power for a lob of this length.
float lobPowerFor(float length, const LobRange& range)
{
    return range.longest > 0
               ? (std::min(std::max(length, range.shortest), range.longest) - range.shortest) / range.longest
               : 0;
}

int lobFramesTo(const MatchPlayer& holder, Vector3 point, float leastPower = 0)
{
    const float power = lobPowerFor(PLAYER_distanceTo(holder, point), ASSIST_lobRange());
    return ASSIST_aimUserLob(holder, PLAYER_angleToPoint(holder, point), std::max(power, leastPower)).frames;
}

// The point is moved towards a receiver who could not get there in time.
void CPUAI_lobToPoint(MatchPlayer& holder, PlayerRef receiver, Vector3 point)
{
    constexpr float runningSpeed = 6.5f;
    const int frames = lobFramesTo(holder, point);
    if (const float reach = runningSpeed * float(frames);
        receiver && PLAYER_distanceTo(*receiver, point) > reach)
        point = PLANE_offset(PLAYER_getPosition(*receiver), reach, PLAYER_angleToPoint(*receiver, point));
    AI_startLoftedKick(holder, {point.x, 0, point.z}, frames, 0, receiver);
}

// Returns the space for a forward to run into.
Vector3 findSpaceAhead(const MatchPlayer& forward)
{
    const Vector3 position = PLAYER_getPosition(forward);
    if (CPUAI_isDangerousTarget(forward))
        return AISPACE_regionPointNearGoal(forward).value_or(position);
    const float sixth = match().pitch.length / 6,
                toGoalLine = FIELD_getDepth(1 - forward.team->defendedEnd, position.z);
    if (toGoalLine < sixth)
        return AISPACE_regionForwardPoint(forward).value_or(position);
    return {position.x * sixth / toGoalLine, 0, sixth * TEAM_forwardSign(*forward.team)};
}

// The lob is aimed at the receiver himself if it would land in the space before he could get there.
void CPUAI_executeLobPass(MatchPlayer& holder, const CpuOption& option)
{
    constexpr float leastFlight = 40, timeToSpare = 20, cornerShare = 0.8f, insideLines = 200;
    const MatchPlayer& receiver = *option.receiver;
    const Vector3 corner = Vector3{match().pitch.width, 0, TEAM_attackedGoal(*holder.team).z} * cornerShare;
    Vector3 point = option.wastesTime ? corner : findSpaceAhead(receiver);
    const float needed = option.wastesTime ? leastFlight : AI_timeToReach(receiver, point) + timeToSpare;
    if (float(lobFramesTo(holder, point)) < needed &&
        PLAYER_distanceToPlayer(holder, receiver) > ASSIST_lobRange().shortest)
        point = PLAYER_getPosition(receiver);
    holder.team->designatedReceiver = receiver;
    CPUAI_lobToPoint(holder, nullptr, AI_clampToPitch(point, insideLines));
}

CrossKind drawCrossKind(const MatchPlayer& holder, const MatchPlayer& receiver, LobAim cross)
{
    constexpr int leastRefusal = 25, surprisePercent = 2;
    if (ASSIST_isGoodPassReceiver(receiver, holder, cross) &&
        RAND_percent() >=
            DIFFICULTY_value(DifficultyColumn::cpuBadShotPercent, holder.team->index) / 4 + leastRefusal)
        return CrossKind::divingHeader;
    return ASSIST_tryBicycleKick(receiver, holder, cross) || RAND_percent() < surprisePercent
               ? CrossKind::overheadKick
               : CrossKind::plain;
}

void CPUAI_executeCross(MatchPlayer& holder, MatchPlayer& receiver)
{
    constexpr float leastDepth = 2500, leastPower = 0.33f;
    Vector3 target = PLAYER_getPosition(receiver);
    target.z = std::copysign(std::max(std::fabs(target.z), leastDepth), target.z);
    const LobAim cross{target, lobFramesTo(holder, target, leastPower)};
    const float curl =
        ASSIST_curlTowards(holder, target) * (ASSIST_isCutBackSituation(holder, target) ? 2 : 1);
    AI_startLoftedKick(holder, target, cross.frames, curl, receiver, drawCrossKind(holder, receiver, cross));
    AI_cpuRunOffside(receiver, target);
}

// Returns upfield, turned towards where the player wants to go.
float clearanceDirection(const MatchPlayer& holder)
{
    constexpr float unpressed = 720, sideTurn = 0.125f, wishShare = 1.0f / 9;
    const Vector3 position = PLAYER_getPosition(holder);
    // A person also clears in the other half, under a high ball.
    const float forward = holder.controller ? TEAM_forwardSign(*holder.team) : position.z < 0 ? 1 : -1;
    const float upfield = forward > 0 ? 0 : 0.5f;
    const PlayerRef challenger = AISPACE_ownerAtPlayer(holder);
    if (!holder.controller && !holder.isKeeper() &&
        (!challenger || PLAYER_distanceToPlayer(holder, *challenger) > unpressed))
        return upfield;

    const ReceivePlan* plan = AI_receivePlan(holder);
    const float wanted =
        CONTROL_getRunDirection(holder.controller)
            .value_or(plan && !holder.controller ? plan->wantedFacing : PLAYER_getFacing(holder));
    const float off = MATCHMATH_wrapTurn(upfield - wanted);
    // The nearer he is to a touch line, the less he turns the ball towards it.
    const bool outwards = off * position.x * forward < 0;
    const float share =
        outwards ? std::clamp(1.1f - std::fabs(position.x) / match().pitch.halfLength, 0.1f, 1.0f) : 1;
    return upfield - (off == 0 ? 0 : std::copysign(share * sideTurn, off)) - off * wishShare;
}

// Turns the direction away from the first of the team's players who stands in the way of a rising ball.
float steerPastPlayers(float direction, const MatchTeam& team, const MatchPlayer& kicker)
{
    constexpr float close = 160, near = 320, overhead = 480;
    for (const PlayerRef player : team.onPitch())
    {
        const PlaneHeading way = PLANE_distanceheading(PLAYER_getPosition(*player), match().ball.position);
        const float berth = MATCHMATH_degreesToTurns(way.distance < close  ? 30
                                                     : way.distance < near ? 17.3f
                                                                           : 5.7f);
        const float off = MATCHMATH_wrapTurn(way.heading - direction);
        if (player != kicker && way.distance < overhead && std::fabs(off) < berth)
            return direction - std::copysign(berth, off);
    }
    return direction;
}

// --- ground passes

// A first-time pass is weaker the farther it is turned from the passer's facing. Returns 0, 1 or 2.
std::size_t firstTimeTurnClass(const MatchPlayer& holder, float direction)
{
    const float turn = MATCHMATH_absWrapTurn(direction - PLAYER_getFacing(holder));
    return turn < 1.0f / 6 ? 0 : turn < 1.0f / 3 ? 1 : 2;
}

// Launch speeds outside `slowest` to `fastest` are replaced by `raisedTo` or `fastest`. Returns the flight
// time.
float limitLaunchSpeed(float distance, float frames, float slowest, float raisedTo, float fastest)
{
    const float speed = BALL_speedForDistanceInTime(distance, std::max(frames, 1.0f));
    if (speed >= slowest && speed <= fastest)
        return frames;
    return float(BALL_findTrajectoryIndex(distance, speed < slowest ? raisedTo : fastest));
}

PassTarget CPUAI_pickPassReceiver(const MatchPlayer& holder, PassTarget planned, float direction)
{
    constexpr struct
    {
        float tolerance, speed;
    } controlled = {2, 20}, firstTime[] = {{2, 16}, {1, 13}, {1, 11}};
    constexpr float slowest = 21, fastest = 25;
    const auto kick = match().ball.possessor ? controlled : firstTime[firstTimeTurnClass(holder, direction)];
    PassTarget pass =
        ASSIST_evaluatePassTarget(holder, planned, kAssistAngle, direction, kick.tolerance, kick.speed);
    if (match().ball.possessor)
        pass.frames =
            limitLaunchSpeed(MATCHMATH_planarDistance(CPUAI_snapshotOf(holder).reference, pass.point),
                             pass.frames, slowest, slowest, fastest);
    return pass;
}

// Returns the flight time of a ground pass, lengthened to what the passer can kick.
int pacedFrames(const OptionContext& context, Vector3 point, float frames)
{
    constexpr float controlledPace = 24, firstTimePace[] = {20, 15, 12}, longPass = 1200,
                    longPassShare = 0.75f;
    constexpr float slowest = 25, softPass = 20, fastest = 40;
    const PlaneHeading way = PLANE_distanceheading(point, context.view.reference);
    const bool controlled = bool(match().ball.possessor);
    const float pace =
        (controlled ? controlledPace : firstTimePace[firstTimeTurnClass(context.holder, way.heading)]) *
        (way.distance > longPass ? longPassShare : 1);
    frames = std::max(frames, way.distance / pace);
    return int(controlled ? limitLaunchSpeed(way.distance, frames, slowest, softPass, fastest) : frames);
}

void sendReceiver(const MatchPlayer& holder, MatchPlayer& receiver, Vector3 point)
{
    holder.team->designatedReceiver = receiver;
    AI_cpuRunOffside(receiver, point);
}

void executeGroundPassOption(MatchPlayer& holder, const OptionContext& context, const CpuOption& option)
{
    if (option.lofted &&
        PLAYER_distanceToPlayer(holder, *option.receiver) > float(context.values.minLobPassDistance))
    {
        CPUAI_lobToPoint(holder, option.receiver, option.point);
        return sendReceiver(holder, *option.receiver, option.point);
    }
    const Vector3 from = context.view.reference, feet = PLAYER_getPosition(*option.receiver);
    PassTarget pass =
        CPUAI_pickPassReceiver(holder, {option.receiver, feet, option.frames}, MATCHMATH_heading(from, feet));
    if (const float longest = float(context.values.maxPassDistance);
        MATCHMATH_planarDistance(from, pass.point) > longest)
        pass.point = PLANE_offset({from.x, 0, from.z}, longest, MATCHMATH_heading(from, pass.point));
    AI_startGroundPass(holder, pass.point, pacedFrames(context, pass.point, pass.frames), pass.receiver,
                       ReceiverMode::decide);
    sendReceiver(holder, *pass.receiver, pass.point);
}

void executeThroughBall(MatchPlayer& holder, const OptionContext& context, const CpuOption& option)
{
    if (option.lofted && option.length > float(context.values.minLobPassDistance))
    {
        BallState& ball = match().ball;
        const LobRange range = ASSIST_throughLobRange();
        const float extent = range.longest - range.shortest;
        const float power =
            extent > 0 ? (MATCHMATH_planarDistance(ball.position, option.point) - range.shortest) / extent
                       : 0;
        ball.lastUnaimedLoftKick = ball.kickCount;
        AI_startLoftedKick(holder, option.point, ASSIST_lobWithApex(option.point, range.apex(power)).frames);
    }
    else
        AI_startGroundPass(holder, option.point, pacedFrames(context, option.point, option.frames),
                           option.receiver);
    sendReceiver(holder, *option.receiver, option.point);
}

// Plays a high ball on with a header or a volley. Returns false if the option does not lend itself to that.
bool CPUAI_executeFirstTime(MatchPlayer& holder, const OptionContext& context, const CpuOption& option)
{
    constexpr float longestShot = 1000, longestThroughBall = 1500, passSpeed = 20;
    if (option.kind == OPTION_SHOT)
    {
        const ShotAim aim = CPUAI_aimShot(holder, true);
        const PlaneHeading way = PLANE_distanceheading({aim.x, 0, context.goal.z}, context.position);
        if (way.distance <= longestShot)
            AI_startPoweredKick(holder, way.heading, aim.power);
        return way.distance <= longestShot;
    }
    if (option.kind != OPTION_GROUND_PASS &&
        (option.kind != OPTION_THROUGH_BALL || option.length > longestThroughBall))
        return false;
    const PlaneHeading way = PLANE_distanceheading(option.point, context.position);
    sendReceiver(holder, *option.receiver, option.point);
    CPUAI_requestDribble(holder, way.heading);
    AI_startGroundPass(holder, option.point, int(way.distance / passSpeed));
    return true;
}

} // namespace

void CPUAI_executeOption(MatchPlayer& holder, const OptionContext& context, const CpuOption& option)
{
    setSprinting(holder, false);
    if (context.firstTime && BALL_getMaxHeight() > kHighBallHeight &&
        CPUAI_executeFirstTime(holder, context, option))
        return;
    switch (option.kind)
    {
    case OPTION_DRIBBLE:
        return executeDribble(holder, context, option);
    case OPTION_SHOT:
        return CPUAI_executeShotOption(holder, context);
    case OPTION_GROUND_PASS:
        return executeGroundPassOption(holder, context, option);
    case OPTION_THROUGH_BALL:
        return executeThroughBall(holder, context, option);
    case OPTION_LOB_PASS:
        return CPUAI_executeLobPass(holder, option);
    case OPTION_CROSS:
        return CPUAI_executeCross(holder, *option.receiver);
    case OPTION_CLEARANCE:
        return CPUAI_executeLob(holder);
    }
}

void CPUAI_executeGroundPass(MatchPlayer& holder, const PassLaneRecord& lane, float direction)
{
    constexpr float longestFlight = 300, atHisFeet = 1.0f / 72;
    const PassTarget pass = CPUAI_pickPassReceiver(
        holder, {lane.receiver, PLAYER_getPosition(*lane.receiver), lane.receiverTime}, direction);
    const float off = MATCHMATH_absWrapTurn(PLAYER_angleToPoint(holder, pass.point) -
                                            PLAYER_angleToPoint(holder, PLAYER_getPosition(*pass.receiver)));
    AI_startGroundPass(holder, pass.point, int(std::min(pass.frames, longestFlight)), pass.receiver,
                       holder.controller || off < atHisFeet ? ReceiverMode::decide : ReceiverMode::none);
    holder.team->designatedReceiver = pass.receiver;
}

void CPUAI_executeLob(MatchPlayer& holder)
{
    constexpr float share = 0.8f;
    STATS_recordPassEvent(holder);
    float direction = steerPastPlayers(clearanceDirection(holder), *holder.team, holder);
    direction = steerPastPlayers(direction, *holder.team->opponent, holder);
    const LobRange range = ASSIST_lobRange();
    const LobAim lob = ASSIST_lobWithApex(
        PLANE_offset(PLAYER_getPosition(holder), range.shortest + share * range.longest, direction),
        range.lowest + share * range.highest);
    AI_startLoftedKick(holder, lob.target, lob.frames);
}
