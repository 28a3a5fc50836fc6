/*
 * Adjusts orders that already exist so that team-mates spread out: it shifts targets sideways,
 * raises pace and urgency, and turns players away from the man on the ball. Attackers and
 * defenders both start from pairs picked by the nearestDistance in their orders, so the targets
 * and that distance must be up to date before either entry point is called. Attackers get two
 * passes, targets first and then pace, while defenders get both in one pass, followed by a check
 * of the room around the possessor. TACTICS_stepAround does the turning for both sides and can
 * also be called from elsewhere.
 */
#include "ai/team/tactics/spacing.h"

#include "ai/team/tactics/view.h"

namespace
{

// In units. The attackers' second pass doubles it to 400, and defenders count as tight at half of
// it, 100.
constexpr float kTeamMateSpacing = 200;

// Calls `visit` for each pair of the team whose first player has somebody within `crowdedWithin` units.
void forCrowdedPairs(const MatchTeam& team, float crowdedWithin, auto visit)
{
    // The inner loop starts at i + 1, so a pair is visited once and no player is paired with
    // himself. The distance may be to an opponent or a third player, so it is only a cheap filter,
    // and the visitors measure the pair themselves.
    for (int i = 0; i < team.playerCount; i++)
        if (TACTICS_ordersOf(*team.players[i]).nearestDistance <= crowdedWithin)
            for (int j = i + 1; j < team.playerCount; j++)
                visit(*team.players[i], *team.players[j]);
}

float roughGap(const MatchPlayer& first, const MatchPlayer& second)
{
    return MATCHMATH_octagonalDistance(PLAYER_getPosition(first), PLAYER_getPosition(second));
}

// Returns how much room the player on the ball is given.
float roomForOwner()
{
    return match().ball.horizontalSpeed > 0 ? 600 : 200;
}

// Moves the player's target beside the other place, to the side that `offset` points to.
void moveTargetAside(const MatchPlayer& player, Vector3 other, float offset, TargetMode mode)
{
    Vector3 target = TACTICS_getTarget(player);
    // Only x changes and the depth is kept. With the other place at x = 100, an offset of -30
    // gives 100 - 200 = -100.
    target.x = other.x + kTeamMateSpacing * float((offset > 0) - (offset < 0));
    TACTICS_setTarget(target, player, mode);
}

// The player on the ball counts as heading for the ball, so a team-mate whose target lies close to
// it is treated as clashing with him.
Vector3 attackerDestination(const MatchPlayer& player)
{
    if (player.isKeeper() || TACTICS_ballOwner() == player)
        return match().ball.position;
    return player.task == Task::runToPoint ? player.runTarget : TACTICS_getTarget(player);
}

void separateAttackerTargets(const MatchPlayer& first, const MatchPlayer& second)
{
    if (MATCHMATH_octagonalDistance(attackerDestination(first), attackerDestination(second)) >=
        kTeamMateSpacing)
        return;
    // Returns after the first player who may be moved. Shifting both could bring the targets
    // together again; the second is tried only when the first takes no orders or has the ball.
    for (const auto& [mover, other] : {std::pair{&first, &second}, std::pair{&second, &first}})
        if (TACTICS_followsOrders(*mover) && TACTICS_ballOwner() != *mover)
            return moveTargetAside(*mover, attackerDestination(*other),
                                   PLAYER_getPosition(*mover).x - PLAYER_getPosition(*other).x,
                                   TargetMode::attackerSpacing);
}

void hurryAttackersApart(const MatchPlayer& first, const MatchPlayer& second)
{
    const float room = roomForOwner(), gap = roughGap(first, second);
    if (gap >= room)
        return;
    // With a room of 600, a gap of 150 asks for the fast pace, 250 for a run and 450 for a jog.
    const float pace = gap < room / 3 ? kPaceFast : gap < room / 2 ? kPaceRun : kPaceJog;
    for (const auto& [player, other] : {std::pair{&first, &second}, std::pair{&second, &first}})
    {
        // Only the player beside the owner steps around; the owner keeps his target, though his
        // pace is raised like his team-mate's.
        if (TACTICS_ballOwner() == *other && TACTICS_isPlayingBall(*other))
            TACTICS_stepAround(*player, *other, room);
        TACTICS_hurry(*player, pace, gap < room / 3 ? kUrgencyKeen : kUrgencyCalm);
    }
}

// A keeper has no orders.
Vector3 defenderDestination(const MatchPlayer& player)
{
    // A player with a controller is taken to be where he stands, since his movement comes from the
    // controller and not from these orders.
    return player.controller || player.isKeeper() ? PLAYER_getPosition(player) : TACTICS_getTarget(player);
}

void separateDefenderTargets(const MatchPlayer& first, const MatchPlayer& second)
{
    if (MATCHMATH_planarDistance(defenderDestination(first), defenderDestination(second)) >= kTeamMateSpacing)
        return;
    // Beside a controlled team-mate, the other one gives way whatever his task. Between two
    // uncontrolled players, only one in open play who is not on the ball is moved, so that a
    // defender with a job on the ball keeps his target.
    for (const auto& [mover, other] : {std::pair{&first, &second}, std::pair{&second, &first}})
        if (!mover->controller &&
            (other->controller || (mover->task == Task::openPlay && !TACTICS_isOnBall(*mover))))
        {
            const Vector3 place = defenderDestination(*other);
            // The side comes from his target and not from where he stands: a target 50 units to
            // one side of the other place is pushed out to 200 on that same side.
            return moveTargetAside(*mover, place, TACTICS_getTarget(*mover).x - place.x,
                                   TargetMode::defenderSpacing);
        }
}

void hurryDefendersApart(const MatchPlayer& first, const MatchPlayer& second)
{
    const float gap = roughGap(first, second);
    const bool tight = gap < kTeamMateSpacing / 2;
    if (gap < kTeamMateSpacing)
        for (const MatchPlayer* player : {&first, &second})
            TACTICS_hurry(*player, tight ? kPaceRun : kPaceJog, tight ? kUrgencyKeen : kUrgencyCalm);
}

// Far from the goal, defenders without a job keep their shape instead of crowding the ball.
void keepShapeAroundPossessor(const MatchTeam& team, const MatchPlayer& possessor)
{
    // In the last quarter before their own goal the defenders may close in on the ball, so nothing
    // is changed there.
    if (!TACTICS_isPlayingBall(possessor) ||
        GoalEnd::defendedBy(team).isInLastQuarter(PLAYER_getPosition(possessor)))
        return;
    const float room = roomForOwner();
    // If even the nearest player is farther off than `room`, the possessor is too, so the cheap
    // stored distance comes first. Those on the ball or marking are left out because their job
    // takes them close.
    for (const PlayerRef player : TACTICS_outfield(team))
        if (TACTICS_followsOrders(*player) && TACTICS_ordersOf(*player).nearestDistance <= room &&
            roughGap(*player, possessor) < room && !TACTICS_isOnBall(*player) && !TACTICS_isMarking(*player))
            TACTICS_stepAround(*player, possessor, room);
}

} // namespace

void TACTICS_spaceAttackers(const MatchTeam& team)
{
    // Targets are parted before the paces are raised, because the second pass may call
    // TACTICS_stepAround, which works from the target left by the first.
    forCrowdedPairs(team, kTeamMateSpacing, separateAttackerTargets);
    forCrowdedPairs(team, 2 * kTeamMateSpacing, hurryAttackersApart);
}

void TACTICS_spaceDefenders(const MatchTeam& team)
{
    forCrowdedPairs(team, kTeamMateSpacing,
                    [](const MatchPlayer& first, const MatchPlayer& second)
                    {
                        separateDefenderTargets(first, second);
                        hurryDefendersApart(first, second);
                    });
    // A loose ball has no possessor, and then only the spacing between team-mates applies.
    if (const PlayerRef possessor = match().ball.possessor)
        keepShapeAroundPossessor(team, *possessor);
}

void TACTICS_stepAround(const MatchPlayer& mover, const MatchPlayer& other, float clearance)
{
    constexpr float range = 800, widestTurn = 1.0f / 3, inLine = 1.0f / 8, outOfTheWay = 96;
    constexpr int longStandstill = 100;
    TacticalOrders& orders = TACTICS_ordersOf(mover);
    const Vector3 position = PLAYER_getPosition(mover), obstacle = PLAYER_getPosition(other);
    // Capped at `range`, which keeps the turn below from becoming negative.
    const float gap = std::min(MATCHMATH_planarDistance(position, obstacle), range);
    // When the possessor has stood with a resting ball for 100 frames or more, a player already
    // more than 96 units away stays put, as there is no path to clear.
    if (match().ball.possessor == other && match().ball.horizontalSpeed <= 0 &&
        TACTICS_possessionAge() >= longStandstill && gap > outOfTheWay)
    {
        orders.arrives = true;
        return TACTICS_setTarget(position, mover, TargetMode::holdGround);
    }
    // Orders last for several frames, and are turned only once.
    if (orders.mode == TargetMode::stepAround)
        return;

    // Angles are in turns. A gap of 200 gives (1 - 0.25) / 3 = 0.25, a quarter turn; at 800 units
    // the turn fades to 0, and at contact it reaches a third.
    const float turn = (1 - gap / range) * widestTurn, away = MATCHMATH_heading(obstacle, position);
    const auto offAway = [&](Vector3 from, Vector3 to)
    { return MATCHMATH_wrapTurn(MATCHMATH_heading(from, to) - away); };
    float heading = away;
    // The second case is for opponents, and for team-mates whose target does not lie roughly
    // straight behind the mover as seen from the obstacle.
    if (mover.team != other.team || std::fabs(offAway(obstacle, orders.target)) >= inLine)
    {
        // He passes on the side on which his target lies.
        const float wanted = offAway(position, orders.target);
        // The wish to go towards the target is reduced by the turn. If it is 0.4 off the direct
        // way out and the turn is 0.25, he heads 0.15 off; if it is 0.2, he goes straight away.
        heading += std::copysign(std::max(std::fabs(wanted) - turn, 0.0f), wanted);
    }
    else // he clears the path that his team-mate is taking
        heading -= std::copysign(turn, offAway(obstacle, ACTOR_of(other).getMoveTarget()));
    // He goes at least as far as his old target was. With a clearance of 600, a gap of 200 and a
    // target 150 away, the way is 400. Clamping to the pitch can shorten it.
    const float way = std::max(PLAYER_distanceTo(mover, orders.target), clearance - gap);
    TACTICS_setTarget(FIELD_clampToPitch(PLANE_offset(position, way, heading)), mover,
                      TargetMode::stepAround);
}
