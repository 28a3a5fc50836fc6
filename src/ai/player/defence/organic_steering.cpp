#include "ai/player/defence/organic_steering.h"

#include "ai/player/receive/reception.h"
#include "ai/player/situation.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/team/tactics/human_help.h"
#include "ai/team/tactics/orders.h"
#include "match/control/queries.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"

namespace
{

constexpr float kTackleReach = 54, kDuelRange = kTackleReach + 24;
constexpr float kGuardDistance = 150, kFarGuardDistance = 246;
constexpr float kSteeringLead = 160;
constexpr float kRollingBall = 1; // a slower one is shielded, not run with

Vector3 towardsGoal(Vector3 from, const MatchPlayer& attacker, float distance)
{
    return PLANE_offset(from, distance, MATCHMATH_heading(from, TEAM_attackedGoal(*attacker.team)));
}

// Keeps a target near enough that the defender approaches it at a controlled pace.
Vector3 withinOneStride(const MatchPlayer& defender, Vector3 point, bool hurries)
{
    const float stride = hurries ? 64 : 32;
    const PlaneHeading way = PLANE_distanceheading(point, PLAYER_getPosition(defender));
    return PLANE_offset(PLAYER_getPosition(defender), std::min(way.distance, stride), way.heading);
}

Vector3 AI_shieldApproachPoint(const MatchPlayer& defender, const MatchPlayer& attacker)
{
    constexpr float kAtHisBack = 24;
    const Vector3 back =
        PLANE_offset(PLAYER_getPosition(attacker), kAtHisBack, DUEL_bearing(attacker, defender));
    return withinOneStride(defender, back, CONTROL_isAction11Active(defender));
}

// Returns the point that a computer defender's orders give him.
Vector3 AI_organicDefenceRolePoint(const MatchPlayer& defender, const MatchPlayer& attacker)
{
    const Vector3 at = PLAYER_getPosition(attacker);
    return TACTICS_isEngaged(defender) ? towardsGoal(at, attacker, kTackleReach)
                                       : at + TACTICS_getTargetOffset(defender);
}

// Returns the first point at which the segment from `start` along the heading meets the circle.
std::optional<Vector3> AI_segmentCircleFirstHit(Vector3 start, float heading, float length, Vector3 centre,
                                                float radius)
{
    const PlaneHeading toCentre = PLANE_distanceheading(centre, start);
    const auto [sine, cosine] = MATH_sincos(toCentre.heading - heading);
    const float along = toCentre.distance * cosine, across = toCentre.distance * sine;
    if (std::fabs(across) > radius)
        return {};
    const float halfChord = std::sqrt(radius * radius - across * across);
    for (const float distance : {along - halfChord, along + halfChord})
        if (distance >= 0 && distance <= length)
            return PLANE_offset({start.x, 0, start.z}, distance, heading);
    return {};
}

// The defender guards a circle that lies between the attacker and the goal, and passes a tackle's reach from
// the attacker. A human's stick moves him along its rim.
Vector3 AI_organicDefenceGuardPoint(Vector3 attackerAt, const MatchPlayer& attacker,
                                    const MatchPlayer& defender)
{
    constexpr float kRadius = 320, kInside = 304, kOnRim = 328, kStickReach = 1600;
    const Vector3 at = PLAYER_getPosition(defender);
    const Vector3 centre = towardsGoal(attackerAt, attacker, kTackleReach + kRadius);
    const PlaneHeading fromCentre = PLANE_distanceheading(at, centre);
    Vector3 point = defender.controller ? towardsGoal(attackerAt, attacker, kGuardDistance)
                                        : AI_organicDefenceRolePoint(defender, attacker);
    if (const std::optional<float> stick = CONTROL_getRunDirection(defender.controller))
    {
        const float aside = MATCHMATH_wrapTurn(*stick - fromCentre.heading);
        if (fromCentre.distance <= kInside)
            point = AI_segmentCircleFirstHit(at, *stick, kStickReach, centre, kRadius).value_or(point);
        else if (std::fabs(aside) <= 0.25f)
            point = PLANE_offset(centre, kRadius, fromCentre.heading + aside / 5);
    }
    const bool hurries =
        defender.controller ? CONTROL_isAction11Active(defender) : TACTICS_getPace(defender) > kPaceRun;
    return fromCentre.distance < kOnRim ? withinOneStride(defender, point, hurries) : point;
}

Vector3 pointAlong(const MatchPlayer& player, float heading)
{
    return FIELD_clampToPitch(PLANE_offset(PLAYER_getPosition(player), kSteeringLead, heading));
}

bool isRunAt(const MatchPlayer& defender, const MatchPlayer& attacker)
{
    constexpr float kRunning = 5;
    return PLAYER_getSpeed(attacker) > kRunning &&
           MATCHMATH_absWrapTurn(PLAYER_getFacing(attacker) + 0.5f - PLAYER_getFacing(defender)) < 0.125f;
}

DefenceRun AI_organicDefenceHumanSteer(Vector3 attackerAt, const MatchPlayer& attacker,
                                       const MatchPlayer& defender)
{
    constexpr float kContainSpeed = 5, kGuardPull = 2, kSprintAcceleration = 0.2f,
                    kContainAcceleration = 0.8f;
    Animation::VORNActor& actor = ACTOR_of(defender);
    const DefenceRun stand{actor.getPosition(), 0};
    std::optional<float> stick = CONTROL_getRunDirection(defender.controller);
    if (!stick)
        return stand;
    const bool sprints = CONTROL_isAction11Active(defender);
    if (!sprints || !isRunAt(defender, attacker))
        stick = std::round(*stick * 8) / 8;
    const float turn = MATCHMATH_wrapTurn(*stick - actor.getNodeFacing());
    actor.setAcceleration(sprints ? kSprintAcceleration : kContainAcceleration);
    if (sprints)
    {
        const float limit = float(PLAYER_getAttribute(defender, Attribute::marking)) * 0.0008f + 0.08f;
        return {pointAlong(defender, actor.getNodeFacing() + std::clamp(turn, -limit, limit)), kPaceSprint};
    }
    const bool moves = actor.getSpeed() > 0;
    if (moves && std::fabs(turn) >= 0.25f)
        return stand;
    const PlaneHeading guard =
        PLANE_distanceheading(towardsGoal(attackerAt, attacker, kGuardDistance), actor.getPosition());
    const float towardsGuard = std::max(1 - 4 * MATCHMATH_absWrapTurn(*stick - guard.heading), 0.0f);
    return {pointAlong(defender, *stick),
            (moves ? 1 - 2 * std::fabs(turn) : 1) * kContainSpeed +
                towardsGuard * kGuardPull * std::min(guard.distance / kSteeringLead, 1.0f)};
}

// Returns the velocity with which the play moves.
Vector3 velocityOfPlay(const OrganicDefenceState& state)
{
    const BallState& ball = match().ball;
    const float speed = ball.possessor ? PLAYER_getSpeed(*state.attacker) : 0;
    return MATCHMATH_fromHeading(
        state.hasGuardPoint ? MATCHMATH_heading(ball.position, state.guardPoint) : ball.heading, speed);
}

float angleFromFacing(const MatchPlayer& attacker, const MatchPlayer& defender)
{
    return MATCHMATH_absWrapTurn(DUEL_bearing(attacker, defender) - PLAYER_getFacing(attacker));
}

} // namespace

PlaneHeading AI_closingVelocity(const MatchPlayer& player, Vector3 point, Vector3 velocity,
                                float closingSpeed)
{
    constexpr float kEasingDistance = 96;
    const PlaneHeading gap = PLANE_distanceheading(point, PLAYER_getPosition(player));
    return PLANE_distanceheading(
        velocity +
        MATCHMATH_fromHeading(gap.heading, std::min(gap.distance / kEasingDistance, 1.0f) * closingSpeed));
}

Vector3 AI_jostlePoint(const MatchPlayer& attacker, const MatchPlayer& defender, float angle)
{
    constexpr float kShoulderToShoulder = 32;
    const float around = DUEL_angleFromBall(defender, attacker);
    const float side = float((around > 0) - (around < 0));
    return PLANE_offset(PLAYER_getPosition(attacker), kShoulderToShoulder,
                        PLAYER_angleToBall(attacker) + side * angle);
}

bool AI_organicDefenceJostleTest(const MatchPlayer& attacker, const MatchPlayer& defender, float slack)
{
    const BallState& ball = match().ball;
    if (!ball.possessor || ball.horizontalSpeed <= kRollingBall ||
        DUEL_distance(attacker, defender) > kDuelRange)
        return false;
    const float limit = MATCHMATH_absWrapTurn(0.25f + slack);
    const auto leadsIntoAttacker = [&](float heading)
    { return MATCHMATH_absWrapTurn(heading - DUEL_bearing(defender, attacker)) < limit; };
    if (defender.controller)
    {
        const std::optional<float> stick = CONTROL_getRunDirection(defender.controller);
        return stick && leadsIntoAttacker(*stick);
    }
    return angleFromFacing(attacker, defender) < limit ||
           leadsIntoAttacker(PLAYER_angleToPoint(
               defender, AI_organicDefenceGuardPoint(PLAYER_getPosition(attacker), attacker, defender)));
}

bool AI_organicDefenceBehindTest(const MatchPlayer& attacker, const MatchPlayer& defender)
{
    const std::optional<float> stick = CONTROL_getRunDirection(defender.controller);
    const bool pullsAway = stick && MATCHMATH_absWrapTurn(*stick - DUEL_bearing(defender, attacker)) >= 0.25f;
    return match().ball.horizontalSpeed <= kRollingBall && DUEL_distance(attacker, defender) <= kDuelRange &&
           angleFromFacing(attacker, defender) >= 0.25f && !pullsAway;
}

DefenceRun AI_organicDefenceSteer(const MatchPlayer& defender, const OrganicDefenceState& state)
{
    constexpr float kCalmClosing = 4, kKeenClosing = 9;
    const MatchPlayer& attacker = *state.attacker;
    const PlayerRef holder = match().ball.possessor;
    const Vector3 reference = holder ? PLAYER_getPosition(*holder) : AI_ballTargetPoint();

    Vector3 target = AI_jostlePoint(attacker, defender, kJostleStartAngle);
    if (PLAYER_distanceTo(defender, target) >= kAtJostlePoint ||
        !AI_organicDefenceJostleTest(attacker, defender))
    {
        if (!state.hasGuardPoint && AI_organicDefenceBehindTest(attacker, defender))
            target = AI_shieldApproachPoint(defender, attacker);
        else if (!defender.controller)
            target = AI_organicDefenceGuardPoint(reference, attacker, defender);
        else if (TACTICS_recentAutoSwitch(defender))
            target = towardsGoal(reference, attacker, kFarGuardDistance);
        else
            return AI_organicDefenceHumanSteer(reference, attacker, defender);
    }

    const bool computer = !defender.controller;
    const bool calm = computer && TACTICS_getTargetMode(defender) != TargetMode::throughBallRun;
    const PlaneHeading run =
        AI_closingVelocity(defender, target, velocityOfPlay(state), calm ? kCalmClosing : kKeenClosing);
    const float lead = computer && TACTICS_defensiveLineDepth() != 0 ? 2 * kSteeringLead : kSteeringLead;
    const bool fast = computer ? TACTICS_getPace(defender) > kPaceRun : CONTROL_isAction11Active(defender);
    return {PLANE_offset(PLAYER_getPosition(defender), lead, run.heading),
            std::min(run.distance, fast ? kPaceSprint : kPaceRun)};
}
