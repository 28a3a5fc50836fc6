#include "ai/player/receive/lead_point.h"

#include "ai/player/receive/kick_starters.h"
#include "ai/player/steering.h"
#include "match/assist/kick_request.h"
#include "match/core/movement.h"
#include "match/core/search.h"

using namespace Animation;

namespace
{

struct TurnEnd
{
    Vector3 point;
    float frames;
};

// Returns where and when a runner has turned to that direction.
TurnEnd AI_predictArcPoint(const MatchPlayer& player, float direction)
{
    constexpr float standing = 0.1f;
    const VORNActor& actor = ACTOR_of(player);
    if (actor.getSpeed() < standing)
        return {actor.getPosition(), 1};
    const float heading = actor.getNodeFacing(), turn = MATCHMATH_wrapTurn(direction - heading);
    const float rate = ANIM_turnRate(actor.getSpeed()), radius = actor.getSpeed() / (rate * kRadiansPerTurn);
    const float inwards = std::copysign(0.25f, turn);
    const Vector3 centre = PLANE_offset(actor.getPosition(), radius, heading + inwards);
    return {PLANE_offset(centre, radius, direction - inwards), std::fabs(turn) / rate};
}

float chooseRunDirection(const MatchPlayer& receiver, bool mayRunStraight)
{
    const float toGoal = PLAYER_angleToPoint(receiver, TEAM_attackedGoal(*receiver.team));
    const float straight = TEAM_attackHeading(*receiver.team);
    const float heading = ACTOR_of(receiver).getNodeFacing();
    return mayRunStraight &&
                   MATCHMATH_absWrapTurn(straight - heading) <= MATCHMATH_absWrapTurn(toGoal - heading)
               ? straight
               : toGoal;
}

// Returns the distance covered in that many frames while the speed changes to the target speed.
float runDistance(float speed, float targetSpeed, float frames)
{
    const float acceleration = speed > targetSpeed ? -kUsualAcceleration : kUsualAcceleration;
    const float ramp = std::min((targetSpeed - speed) / acceleration, frames);
    return (speed + acceleration * ramp / 2) * ramp + targetSpeed * (frames - ramp);
}

} // namespace

LeadPoint AI_computeLeadPoint(const MatchPlayer& receiver, const ControlMove& move,
                              const LeadRequest& request)
{
    constexpr float jog = 6, sprint = 8, widestAngle = 0.0625f;
    constexpr int step = 5, shortestFastRun = 30, longestRun = 60;
    const float speed = PLAYER_getSpeed(receiver), targetSpeed = request.fast ? std::max(speed, sprint) : jog;
    LeadPoint lead = {.runDirection = chooseRunDirection(receiver, request.mayRunStraight)};
    const TurnEnd start = AI_predictArcPoint(receiver, lead.runDirection);
    float previousAngle = 0.5f;
    for (int run = request.fast ? shortestFastRun : step;; run += step)
    {
        lead.point =
            PLANE_offset(start.point, runDistance(speed, targetSpeed, float(run)) + move.reach.distance,
                         lead.runDirection);
        const PlaneHeading pass = PLANE_distanceheading(lead.point, request.from);
        lead.frames = request.ballSpeed > 0 ? int(pass.distance / request.ballSpeed)
                                            : AI_passFrames(pass.distance, request.from);
        const int runFrames = run + int(start.frames) + move.frames;
        const float angle = MATCHMATH_absWrapTurn(pass.heading - request.direction);
        if ((angle > widestAngle && angle > previousAngle) || lead.frames < runFrames ||
            runFrames > longestRun)
            return lead;
        previousAngle = angle;
    }
}

// Returns by how much the stick must point nearer to the lead point than to the receiver.
static float leadTolerance(const MatchPlayer& receiver)
{
    const int end = receiver.team->defendedEnd;
    const float z = PLAYER_getPosition(receiver).z;
    const Third third = FIELD_getThird(end, z);
    return MATCHMATH_degreesToTurns(third == Third::defensive   ? 10
                                    : third == Third::attacking ? 1
                                    : FIELD_isInHalf(end, z)    ? 5
                                                                : 2);
}

bool AI_humanWantsLead(const MatchPlayer& passer, Vector3 leadPoint, const MatchPlayer& receiver)
{
    constexpr float atGoalLine = 80, nearGoalLine = 160, roomToRun = 320, marginMarked = 192, marginFree = 16;
    const auto depthOf = [&](const MatchPlayer& player)
    { return FIELD_getDepth(1 - receiver.team->defendedEnd, PLAYER_getPosition(player).z); };
    const float depth = depthOf(receiver), lead = PLAYER_distanceTo(receiver, leadPoint);
    if (depth < atGoalLine || depth < lead)
        return false;
    const PlayerRef marker =
        TEAM_findNearestPlayer(receiver.team->opponent->index, PLAYER_getPosition(receiver));
    if (depth > roomToRun && lead + (marker && depthOf(*marker) <= depth ? marginMarked : marginFree) < depth)
        return true;

    float tolerance = leadTolerance(receiver) * (depthOf(passer) < depth ? 2 : 1);
    if (depth < nearGoalLine)
        tolerance = 2 * tolerance + 1 / 72.0f;
    const float stick = ASSIST_wantedDirection(passer);
    const auto angleTo = [&](Vector3 point)
    { return MATCHMATH_absWrapTurn(PLAYER_angleToPoint(passer, point) - stick); };
    return angleTo(leadPoint) < angleTo(PLAYER_getPosition(receiver)) - tolerance;
}
