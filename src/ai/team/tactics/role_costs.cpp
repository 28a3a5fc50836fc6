// What each role costs for each defender: mostly his way to it, and how far it takes him from his slot.

#include "ai/player/receive/reception.h"
#include "ai/team/tactics/pressing.h"
#include "ai/team/tactics/roles.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/view.h"

namespace
{

// Leaving the slot by more than this costs nothing further in a role on the ball.
constexpr float kFarthestFromSlot = 500;
// Factors on the cost of a role already held. Being below 1, they let a rival take it over only if
// he is clearly cheaper.
constexpr float kKeepsRoleOnBall = 0.6f, kKeepsMarking = 0.8f;

// The attacker must match as well: marking somebody else counts as a new role and gets no
// discount.
bool holdsRole(const MatchPlayer& defender, const TacticalRole& role)
{
    const TacticalRole& held = TACTICS_roleOf(defender);
    return held.kind == role.kind && held.attacker == role.attacker;
}

// Tells whether the point would draw one of the back line far out of it, while the attacker is no danger yet.
bool drawsOutOfLine(const MatchPlayer& defender, Vector3 point, Vector3 attacker)
{
    constexpr float farFromLine = 480;
    return TACTICS_isDefender(defender) &&
           std::fabs(point.z - TACTICS_ordersOf(defender).formationTarget.z) > farFromLine &&
           !GoalEnd::defendedBy(*defender.team).isInLastQuarter(attacker);
}

// Finds where the defender would stand against the owner: a stand-off away from the owner, the
// ball or the point of a pass in flight, measured with respect to the defended goal.
Vector3 findPressPoint(const MatchPlayer& defender, const MatchPlayer& owner)
{
    constexpr float nearest = 50, farthest = 300, inLine = 1.0f / 24, tight = 100;
    const GoalEnd goal = GoalEnd::defendedBy(*defender.team);
    const Vector3 position = PLAYER_getPosition(owner), ball = match().ball.position;
    // The limit of a third of the way to goal comes after the clamp and may undercut its minimum:
    // an owner 120 from goal is met at 40, not 50.
    float standOff = std::min(std::clamp(TACTICS_closingDistance(defender, owner), nearest, farthest),
                              goal.distanceTo(position) / 3);
    // A defender who already stands in the way does not back off.
    if (const float distance = TACTICS_ballDistance(defender);
        distance < standOff &&
        MATCHMATH_absWrapTurn(goal.bearingOf(ball) - goal.bearingOf(PLAYER_getPosition(defender))) < inLine)
        standOff = distance;
    const Vector3 step = goal.stepFrom(position, standOff);
    if (const auto pass = TACTICS_passInFlight())
        return *pass + step;
    // The ball replaces the owner as the starting point only if it is nearer to the goal than he
    // is and the stand-off is below `tight`.
    return (goal.distanceTo(ball) >= goal.distanceTo(position) || standOff >= tight ? position : ball) + step;
}

// Prices pressing and leaves the point in the defender's entry, where acceptedRole picks it up
// once the role is given out. The list holds at most one press role, so one field per defender is
// enough.
float pressCost(DefenderEntry& entry, const TacticalRole& role)
{
    const MatchPlayer &defender = *entry.player, &owner = *role.attacker;
    const GoalEnd goal = GoalEnd::defendedBy(*defender.team);
    const RoleCostWeights& weights = match().tactics.settings.press;
    const Vector3 position = PLAYER_getPosition(defender);
    const Vector3 point = entry.pressPoint = findPressPoint(defender, owner);
    const float fromSlot = MATCHMATH_planarDistance(point, TACTICS_ordersOf(defender).formationTarget);
    const float way = weights.target * MATCHMATH_planarDistance(position, point) +
                      weights.formation * std::min(fromSlot, kFarthestFromSlot);
    const float angleWeight = defender.team->humanControllers ? 0.02f : 0.05f;
    // The clamp comes before the discount and the doubling, so both still count for a distant
    // defender: a capped cost of 1 becomes 0.6 for the present presser, and 1.2 if he also steps
    // out of the line.
    float cost = std::clamp(way / TACTICS_costScale() +
                                angleWeight * TACTICS_deviation(position, point, goal.bearingOf(point)),
                            0.0f, 1.0f);
    if (holdsRole(defender, role))
        cost *= kKeepsRoleOnBall;
    // Only a move away from his own goal can count as stepping out; dropping back is not
    // penalised.
    const bool stepsOut = goal.depthOf(point) > goal.depthOf(position) &&
                          drawsOutOfLine(defender, point, PLAYER_getPosition(owner));
    return stepsOut ? 2 * cost : cost;
}

// Returns the point near the goal line that the second defender shields from an owner at this position.
Vector3 findGuardedPoint(const GoalEnd& goal, Vector3 owner)
{
    constexpr float nearGoal = 1000;
    const bool near = goal.depthOf(owner) <= nearGoal;
    const float inwards = near ? 1200 : 600;
    // The x moves towards the middle but stops there, and keeps its side. For an owner at x = -900
    // it becomes -300 when he is far from goal, and 0 when he is near.
    return {std::copysign(std::max(std::fabs(owner.x) - inwards, 0.0f), owner.x), 0,
            near ? 0.95f * goal.lineZ() : goal.lineZ()};
}

float secondDefenderCost(DefenderEntry& entry, const TacticalRole& role)
{
    constexpr float nearest = 200, farthest = 500, outOfReach = 5000, slotShare = 0.125f, angleWeight = 0.1f;
    const MatchPlayer& defender = *entry.player;
    const GoalEnd goal = GoalEnd::defendedBy(*defender.team);
    const Vector3 position = PLAYER_getPosition(defender), owner = PLAYER_getPosition(*role.attacker);
    const Vector3 guarded = findGuardedPoint(goal, owner);
    // A closing distance of 80 gives 80 * 2.5 + 100 = 300. An owner 450 from goal cuts that to
    // 150, even below `nearest`.
    const float standOff = std::min(
        std::clamp(TACTICS_closingDistance(defender, *role.attacker) * 2.5f + 100, nearest, farthest),
        goal.distanceTo(owner) / 3);
    // The point is stored before the range check, so the entry is filled even if the role turns
    // out to be out of the question.
    const Vector3 point = entry.secondDefenderPoint = TACTICS_passInFlight().value_or(match().ball.position) +
                                                      AI_setLengthXZ(AI_diffXZ(guarded, owner), standOff);
    // The way is the sum of both axes, not the straight line: 300 across and 400 along count as
    // 700.
    const float way = std::fabs(position.x - point.x) + std::fabs(position.z - point.z);
    // A defender farther from the goal than the owner can no longer shield it.
    if (goal.distanceTo(position) > goal.distanceTo(owner) || way > outOfReach)
        return kRoleOutOfRange;
    const Vector3 slot = TACTICS_ordersOf(defender).formationTarget;
    // Each axis is capped on its own, so the slot adds at most 1000 * 0.125 = 125 to the way.
    const float fromSlot = std::min(std::fabs(point.x - slot.x), kFarthestFromSlot) +
                           std::min(std::fabs(point.z - slot.z), kFarthestFromSlot);
    const float cost =
        std::clamp((way + fromSlot * slotShare) / TACTICS_costScale() +
                       angleWeight * TACTICS_deviation(position, point, MATCHMATH_heading(guarded, point)),
                   0.0f, 1.0f);
    return holdsRole(defender, role) ? cost * kKeepsRoleOnBall : cost;
}

// Prices marking by the attacker's present position. No point is stored, so the role keeps the
// position it was listed with.
float markCost(const MatchPlayer& defender, const TacticalRole& role)
{
    constexpr float usualRange = 1600, backLineRange = 960, nearBall = 960;
    const GoalEnd goal = GoalEnd::defendedBy(*defender.team);
    const Vector3 attacker = PLAYER_getPosition(*role.attacker);
    const Vector3 slot = TACTICS_ordersOf(defender).formationTarget;
    const float way = PLAYER_distanceTo(defender, attacker),
                fromSlot = MATCHMATH_planarDistance(attacker, slot);
    const bool stepsOut =
        goal.depthOf(attacker) > goal.depthOf(slot) && drawsOutOfLine(defender, attacker, attacker);
    // Either distance alone rules the role out: the attacker must be in reach of both the defender
    // and his slot. For one who would leave the back line the reach shrinks to 960.
    if (std::max(way, fromSlot) > (stepsOut ? backLineRange : usualRange))
        return kRoleOutOfRange;
    const TacticsSettings& settings = match().tactics.settings;
    const RoleCostWeights& weights =
        TACTICS_ballDistance(*role.attacker) <= nearBall ? settings.markNear : settings.markFar;
    const float cost =
        std::clamp((weights.target * way + weights.formation * fromSlot) / TACTICS_costScale(), 0.0f, 1.0f);
    // Doubling puts marking above a role on the ball at equal effort, and past the limit of 1 at
    // which acceptedRole may refuse. A raw 0.6 costs 1.2 for a new marker but 0.96 for the present
    // one.
    return 2 * (holdsRole(defender, role) ? cost * kKeepsMarking : cost);
}

} // namespace

// Picks the pricing for the role's kind. Zone and cover have none and come out as out of range, so
// the matching prefers the priced roles; whoever ends up with them is positioned freely in
// TACTICS_applyRoles.
float TACTICS_roleCost(DefenderEntry& defender, const TacticalRole& role)
{
    switch (role.kind)
    {
    case RoleKind::press:
        return pressCost(defender, role);
    case RoleKind::secondDefender:
        return secondDefenderCost(defender, role);
    case RoleKind::mark:
        return markCost(*defender.player, role);
    default:
        return kRoleOutOfRange;
    }
}
