/*
 * Spots players who are about to run into one another and bends their move targets so that they
 * pass. TACTICS_proximityPass picks the players due for a check, and TACTICS_proximityStep stores
 * the distance to the nearest neighbour in the player's orders and hands a lone pair to the
 * separating helpers. That stored distance drives the next pass and lets TACTICS_steerClear return
 * early, so both depend on the step having run recently. The two steering functions at the end
 * change no state: they take a target and return it, or a detour around an obstacle.
 */
#include "ai/team/tactics/proximity.h"

#include "ai/team/tactics/view.h"
#include "match/body/body_parts.h"

namespace
{

constexpr float kPersonalSpace = 40;

// The side step leads to the point, but no farther than the personal space from where he stands.
void sideStep(const MatchPlayer& player, Vector3 point)
{
    const Vector3 position = PLAYER_getPosition(player);
    if (MATCHMATH_planarDistance(position, point) > kPersonalSpace)
        point = position + AI_setLengthXZ(AI_diffXZ(point, position), kPersonalSpace);
    // The arriving flag is handed back as it was, so that the side step changes where he goes but
    // not how he ends the run.
    ACTOR_of(player).setMoveTarget(point, ACTOR_of(player).isArriving());
    TACTICS_ordersOf(player).arrives = false;
    TACTICS_hurry(player, kPaceRun, kUrgencyKeen);
}

void pushTarget(const MatchPlayer& player, Vector3 target)
{
    TACTICS_setTarget(target, player, TargetMode::separation);
    if (match().state.playState != PlayState::open)
        ACTOR_of(player).setArriving(true);
}

// `player` gives way. So does `other`, by half, if his task lets him.
void separate(const MatchPlayer& player, const MatchPlayer& other)
{
    // Below `coinciding` the gap gives no direction to push in and would be a divisor near zero. A
    // push of at most `leastPush` along both axes is dropped, so that targets do not creep.
    constexpr float coinciding = 0.01f, leastPush = 1, turnPerUnit = 0.0004973592f;
    const Animation::VORNActor &own = ACTOR_of(player), &his = ACTOR_of(other);
    // Both targets are copied before anything moves, because sideStep sets new move targets on the
    // same actors and the pushes below must start from the old ones.
    const Vector3 ownTarget = own.getMoveTarget(), hisTarget = his.getMoveTarget();
    const float targetGap = MATCHMATH_planarDistance(ownTarget, hisTarget);
    if (targetGap <= coinciding || targetGap >= kPersonalSpace)
        return;
    // The push is what the gap lacks to the personal space. Targets 10 apart give a factor of 40 /
    // 10 - 1 = 3, hence a push of 30: one player takes all of it, or two take 15 each, and the
    // targets end 40 apart.
    const Vector3 push = AI_diffXZ(hisTarget, ownTarget) * (kPersonalSpace / targetGap - 1);
    const bool pushes = std::max(std::fabs(push.x), std::fabs(push.z)) > leastPush;

    // They circle each other in the direction in which they are passing already.
    const float bearing = PLAYER_angleToPoint(player, his.getPosition());
    const float passing = MATCHMATH_heading(own.computeVelocity(), his.computeVelocity());
    // The turn grows as they get closer, from 0 at a distance of 40 to about 0.02 at 0. Its sign
    // follows the side on which they pass, and an exact tie counts as positive.
    const float turn = (kPersonalSpace - PLAYER_distanceTo(player, his.getPosition())) * turnPerUnit *
                       (MATCHMATH_wrapTurn(passing - bearing) >= 0 ? 1 : -1);
    if (!other.tacticsFree)
    {
        // The other keeps his course, so the player alone moves to a spot 40 from him, on the near
        // side because of the negative length.
        sideStep(player, PLANE_offset(his.getPosition(), -kPersonalSpace, bearing + turn / 2));
        if (pushes)
            pushTarget(player, ownTarget - push);
        return;
    }
    // Both give way around the point halfway between them: 20 to either side of it along the
    // turned bearing leaves them 40 apart.
    const Vector3 middle = (own.getPosition() + his.getPosition()) / 2;
    sideStep(other, PLANE_offset(middle, kPersonalSpace / 2, bearing + turn));
    sideStep(player, PLANE_offset(middle, -kPersonalSpace / 2, bearing + turn));
    if (pushes)
    {
        pushTarget(player, ownTarget - push / 2);
        pushTarget(other, hisTarget + push / 2);
    }
}

} // namespace

// Squared distances are compared, so a root is taken only for those who are found. The entries
// follow the order of the teams, not of the distance, and only the first `count` of them are
// filled.
Neighbours AI_playersWithinRadius(const MatchPlayer& player, float radius, bool onlyTacticsFree)
{
    const Vector3 position = PLAYER_getPosition(player);
    Neighbours found;
    // With nobody to consider, the pitch's length remains as the nearest distance.
    float leastSquare = match().pitch.length * match().pitch.length;
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef other : team.onPitch())
        {
            // Players skipped here do not count towards the nearest distance either.
            if (other == player || (onlyTacticsFree && !other->tacticsFree))
                continue;
            const Vector3 offset = PLAYER_getPosition(*other) - position;
            const float square = AI_dotXZ(offset, offset);
            leastSquare = std::min(leastSquare, square);
            if (square < radius * radius)
                found.entries[found.count++] = {other, std::sqrt(square)};
        }
    found.nearestDistance = std::sqrt(leastSquare);
    return found;
}

void TACTICS_proximityStep(MatchPlayer& player)
{
    const int frame = match().state.clock.frame;
    // A player tied to his task looks only for neighbours who are free, so in a pair found here at
    // least one can give way.
    const Neighbours neighbours = AI_playersWithinRadius(player, kPersonalSpace, !player.tacticsFree);
    TacticalOrders& orders = TACTICS_ordersOf(player);
    orders.nearestDistance = neighbours.nearestDistance;
    orders.neighbourCount = neighbours.count;
    player.lastRoleUpdate = frame;
    // In a group of three or more, moving one pair apart could push somebody into the third, so
    // the separation is kept to pairs.
    if (neighbours.count != 1)
        return;
    // A pair is separated once a frame, when the second of the two has his turn.
    const MatchPlayer& other = *neighbours.entries[0].player;
    // The other's count is valid only if he had his step in this frame. If he has not, his own
    // step will find this player and do the work.
    if (other.lastRoleUpdate != frame || TACTICS_ordersOf(other).neighbourCount != 1)
        return;
    // The first argument must be the one who is free. If this player is not, the search above
    // guarantees that the other is.
    if (player.tacticsFree)
        separate(player, other);
    else
        separate(other, player);
}

void TACTICS_proximityPass(const MatchTeam& team)
{
    constexpr float crowded = 200;
    constexpr int longestPause = 5;
    // The stored distance changes only in the step itself, so players with nobody near need the
    // periodic turn to notice somebody coming. After a step in frame 100 the next is due in frame
    // 106.
    for (const PlayerRef player : team.onPitch())
        if (TACTICS_ordersOf(*player).nearestDistance < crowded ||
            match().state.clock.frame - player->lastRoleUpdate > longestPause)
            TACTICS_proximityStep(*player);
}

Vector3 TACTICS_steerClear(const MatchPlayer& player, Vector3 target)
{
    constexpr float lookAhead = 160, predictedFrames = 8;
    if (TACTICS_ordersOf(player).nearestDistance > lookAhead)
        return target;
    // This search counts players tied to their tasks too, since they are obstacles all the same.
    const Neighbours neighbours = AI_playersWithinRadius(player, lookAhead, false);
    if (neighbours.count == 0)
        return target;
    const auto nearest = std::ranges::min(std::span(neighbours.entries).first(neighbours.count), {},
                                          &Neighbours::Entry::distance);
    const Vector3 position = PLAYER_getPosition(player);
    // The nearer the obstacle, the shorter the prediction: 8 frames ahead at a distance of 160, 4
    // at 80.
    const Vector3 obstacle =
        ACTOR_of(*nearest.player).predictPosition(predictedFrames * nearest.distance / lookAhead);
    const Vector3 toObstacle = AI_diffXZ(obstacle, position), way = AI_diffXZ(target, position);
    if (MATCHMATH_planarDistance(target, obstacle) < kPersonalSpace)
        return obstacle - AI_setLengthXZ(toObstacle, kPersonalSpace);

    const float length = MATCHMATH_planarLength(way);
    const Vector3 ahead = AI_setLengthXZ(way, 1), aside{ahead.z, 0, -ahead.x};
    const float along = AI_dotXZ(toObstacle, ahead), across = AI_dotXZ(toObstacle, aside);
    // Somebody behind, beyond the target or at least 40 to the side is not in the way.
    if (along <= 0 || along >= length || std::fabs(across) >= kPersonalSpace)
        return target;
    // The aim passes the obstacle on the side where the straight way already lies. With the
    // obstacle 80 ahead and 10 aside, it goes through a point 80 ahead and 30 to the other side,
    // then is stretched to the full length of the way.
    return position + AI_setLengthXZ(toObstacle - aside * std::copysign(kPersonalSpace, across), length);
}

Vector3 TACTICS_passFallenKeeper(const MatchPlayer& player, Vector3 target)
{
    constexpr float lookAhead = 160, clearance = 44, lyingHips = 40;
    constexpr int hips = 0, head = 5, leftAnkle = 20, rightAnkle = 24; // bones
    const Vector3 position = PLAYER_getPosition(player), way = AI_diffXZ(target, position);
    const float length = MATCHMATH_planarLength(way);
    const Vector3 ahead = AI_setLengthXZ(way, 1), aside{ahead.z, 0, -ahead.x};
    for (const MatchTeam& team : match().teams)
    {
        if (team.playerCount == 0)
            continue;
        const MatchPlayer& keeper = *team.players[0];
        if (PlayerRef(keeper) == player || PLAYER_distanceTo(player, PLAYER_getPosition(keeper)) > lookAhead)
            continue;
        const Animation::WorldBones& pose = ACTOR_of(keeper).getPoseMatrices();
        // Hips above this height mean that the keeper is not lying down, and the usual avoidance
        // will do.
        if (BODY_bonePosition(pose, hips).y > lyingHips)
            continue;
        // How far to either side of the straight way he must run to miss every part of the body.
        float oneSide = -lookAhead, otherSide = lookAhead, nearest = lookAhead;
        bool targetIsAtBody = false; // such as a ball under the keeper
        for (const int bone : {hips, head, leftAnkle, rightAnkle})
        {
            const Vector3 part = BODY_bonePosition(pose, bone), offset = AI_diffXZ(part, position);
            const float across = AI_dotXZ(offset, aside);
            oneSide = std::max(oneSide, across + clearance);
            otherSide = std::min(otherSide, across - clearance);
            nearest = std::min(nearest, AI_dotXZ(offset, ahead));
            targetIsAtBody |= MATCHMATH_planarDistance(part, target) < clearance;
        }
        // No detour is needed if the body lies wholly to one side, clearance included, or if its
        // nearest part is not between the player and the target.
        if (targetIsAtBody || nearest <= 0 || nearest >= length || oneSide <= 0 || otherSide >= 0)
            continue;
        // The smaller detour wins. Body parts from -10 to 30 across give 74 on one side and -54 on
        // the other, so he passes at -54.
        const float detour = oneSide < -otherSide ? oneSide : otherSide;
        return FIELD_clampToPitch(position + AI_setLengthXZ(ahead * nearest + aside * detour, length));
    }
    return target;
}
