/*
 * Moves the team-mates of the ball's owner: up to three open points are sought around him, well
 * placed players are sent there, and others go to their formation slot or a point left free.
 * Results pass through match().tactics and each player's orders. TACTICS_assignSupportPoints
 * stores the points and marks those it hands out as taken; TACTICS_supportPosition can claim one
 * of the rest. TACTICS_countBeyondBall and TACTICS_holdOnside belong before the assignment, which
 * reads the count and formation targets they write. Depth is measured from the attacked goal, so a
 * smaller depth is farther forward.
 */
#include "ai/team/tactics/attack.h"

#include "ai/team/tactics/pace.h"
#include "ai/team/tactics/state.h"

namespace
{

// From this distance on a player goes to a support point at full pace.
constexpr float kSupportFullPaceFrom = 600;

// A point level with the offside line still counts as onside.
bool isOnside(Vector3 point, const GoalEnd& goal)
{
    return goal.depthOf(point) >= goal.depthOf(match().tactics.offsideLine);
}

// Returns null unless a free, onside point lies less than 960 away. The caller has to mark the
// point as taken.
SupportPoint* findFreeSupportPoint(const MatchPlayer& player)
{
    SupportPoint* nearest = nullptr;
    float least = 960;
    for (SupportPoint& support : match().tactics.supportPoints)
        if (const float distance = MATCHMATH_octagonalDistance(PLAYER_getPosition(player), support.point);
            !support.taken && distance < least && isOnside(support.point, GoalEnd::attackedBy(*player.team)))
        {
            least = distance;
            nearest = &support;
        }
    return nearest;
}

// Returns whether he faces the ball on his way.
bool goToSlot(const MatchPlayer& player, Vector3 slot)
{
    // He looks where he runs only while he is at least 600 from the slot and within 1000 of the
    // ball.
    constexpr float nearSlot = 600, farFromBall = 1000;
    TACTICS_setTarget(slot, player, TargetMode::formation);
    TACTICS_ordersOf(player).pace = TACTICS_attackingPace(player, slot);
    return PLAYER_distanceTo(player, slot) < nearSlot || TACTICS_ballDistance(player) > farFromBall;
}

void stayAheadOfBall(const MatchPlayer& player, Vector3 slot)
{
    TacticalOrders& orders = TACTICS_ordersOf(player);
    SupportPoint* const support = findFreeSupportPoint(player);
    if (!support)
    {
        orders.pace = kPaceJog;
        return TACTICS_setTarget(slot, player, TargetMode::formation);
    }
    // Claimed at once, so that the next player to search does not get the same point.
    support->taken = true;
    TACTICS_setTarget(support->point, player, TargetMode::returnPoint);
    // The pace falls with the distance left: at 300 units he goes at half of kPaceSprint.
    orders.pace =
        std::min(PLAYER_distanceTo(player, support->point) / kSupportFullPaceFrom, 1.0f) * kPaceSprint;
}

// --- Support points

struct ScoredPoint
{
    Vector3 point;
    // Below any real score, so it marks an empty place; points() skips it.
    float score = -1;
};

bool areWellApart(const ScoredPoint& a, const ScoredPoint& b)
{
    constexpr float spacing = 600;
    return MATCHMATH_octagonalDistance(a.point, b.point) > spacing;
}

// Looks through the gaps between the opponents around the owner for the two best points far out and the best
// one nearer in.
class GapSearch
{
public:
    explicit GapSearch(const MatchPlayer& owner)
        : m_owner(PLAYER_getPosition(owner)), m_goal(GoalEnd::attackedBy(*owner.team))
    {
    }

    // The bearings must be neighbours in ascending order round the owner, the last one being
    // paired with the first. Inner points compete by gap width alone, and the earlier of two
    // equals stays.
    void addGap(float from, float to)
    {
        offerOuter(placeInGap(from, to, kOuter));
        const ScoredPoint inner = placeInGap(from, to, kInner);
        if (inner.score > m_inner.score && AI_isInsidePitch(inner.point, kMargin))
            m_inner = inner;
    }

    // A lone opponent leaves room on either side of him.
    void addLoneOpponent(float bearing)
    {
        for (const float turn : {kOuter.widestGap, -kOuter.widestGap})
            offerOuter({PLANE_offset(m_owner, kOuter.radius, bearing + turn), kOuter.widestGap});
    }

    std::array<SupportPoint, 3> points() const
    {
        // Kept points fill the array from the front, which chooseSupporters relies on. The spacing
        // is tested again here because a new best can lie close to the second best found before
        // it, and because the inner point was never compared with the outer ones.
        std::array<SupportPoint, 3> points;
        std::size_t count = 0;
        for (const ScoredPoint& found : {m_best, m_second, m_inner})
            if (found.score > 0 &&
                std::ranges::all_of(std::span(points).first(count), [&](const SupportPoint& earlier)
                                    { return areWellApart(found, {earlier.point}); }))
                points[count++] = {{found.point.x, 0, found.point.z}, false};
        return points;
    }

private:
    struct Ring
    {
        float radius;
        float widestGap; // in turns; a wider gap is no better
    };
    // As angles, the widest useful gaps are 75 degrees on the outer ring and 120 on the inner one.
    static constexpr Ring kOuter{800, 5.0f / 24}, kInner{600, 1.0f / 3};
    static constexpr float kMargin = 100;

    // The score is the gap's width. A narrow gap is used in its middle, a wide one on its forward side.
    ScoredPoint placeInGap(float from, float to, const Ring& ring) const
    {
        const float width = MATCHMATH_absWrapTurn(to - from);
        if (width <= ring.widestGap)
            return {PLANE_offset(m_owner, ring.radius, from + width / 2), width};
        // Each candidate keeps the full useful width from one of the two opponents. On the outer
        // ring a gap from 0.1 to 0.4 turns is 0.3 wide, more than 0.208, so the candidates lie at
        // about 0.308 and 0.192, and the one nearer to the goal wins.
        const Vector3 first = PLANE_offset(m_owner, ring.radius, from + ring.widestGap);
        const Vector3 second = PLANE_offset(m_owner, ring.radius, to - ring.widestGap);
        return {m_goal.depthOf(first) < m_goal.depthOf(second) ? first : second, ring.widestGap};
    }

    void offerOuter(ScoredPoint offer)
    {
        constexpr float unitsPerTurn = 40000, widthShare = 0.2f;
        if (!AI_isInsidePitch(offer.point, kMargin))
            return;
        const PitchModel& pitch = match().pitch;
        // Turns the gap's width into units and adds small rewards for being forward and central. A
        // hundredth of a turn is worth 400, as much as being 400 units nearer to the goal line or
        // 2000 nearer to the middle of the pitch.
        offer.score = offer.score * unitsPerTurn + pitch.length - m_goal.depthOf(offer.point) +
                      widthShare * (pitch.width - std::fabs(offer.point.x));
        if (offer.score > m_best.score)
        {
            // The old best moves down only if it is far enough from the new one. Otherwise the
            // second stays as it was. On the first offer the empty best moves down at most, which
            // does no harm.
            if (areWellApart(offer, m_best))
                m_second = m_best;
            m_best = offer;
        }
        else if (offer.score > m_second.score && areWellApart(offer, m_best))
            m_second = offer;
    }

    Vector3 m_owner;
    GoalEnd m_goal;
    ScoredPoint m_best, m_second, m_inner;
};

// Only outfield opponents less than 1000 from the owner shape the gaps. If there are none, no gap
// is offered and no point is found.
std::array<SupportPoint, 3> findSupportPoints(const MatchPlayer& owner)
{
    constexpr float range = 1000;
    std::array<float, MatchTeam::kPlayers> bearings;
    std::size_t count = 0;
    for (const PlayerRef opponent : TACTICS_outfield(*owner.team->opponent))
        if (const Vector3 position = PLAYER_getPosition(*opponent);
            MATCHMATH_octagonalDistance(PLAYER_getPosition(owner), position) < range)
            bearings[count++] = PLAYER_angleToPoint(owner, position);
    // The middle of the range is also its end, so all the bearings found are sorted. With 0.1, 0.4
    // and 0.7 the loop below then offers the gaps 0.1 to 0.4, 0.4 to 0.7 and 0.7 to 0.1.
    std::ranges::partial_sort(std::span(bearings).first(count), std::span(bearings).first(count).end());
    GapSearch search(owner);
    // The loop would pair a single bearing with itself and see a gap without width.
    if (count == 1)
        search.addLoneOpponent(bearings[0]);
    else
        for (std::size_t i = 0; i < count; i++)
            search.addGap(bearings[i], bearings[(i + 1) % count]);
    return search.points();
}

struct Supporter
{
    PlayerRef player;
    // The score is 600 less the distance, and has to beat this value: a player 601 or more away is
    // never chosen.
    float score = -1;
};
using Supporters = std::array<Supporter, 3>;

// Returns the nearest team-mate on the point's side of the ball, other than those already chosen.
Supporter findSupporter(const MatchPlayer& owner, Vector3 point, const Supporters& chosen = {})
{
    constexpr int enoughAhead = 3;
    constexpr float range = 600;
    const GoalEnd goal = GoalEnd::attackedBy(*owner.team);
    const Vector3 ball = match().ball.position;
    // With fewer than three attackers beyond the ball, a player whose formation target is farther
    // forward than the point is not pulled back to it.
    const bool forwardsStay = match().tactics.attackersBeyondBall < enoughAhead;
    Supporter best;
    for (const PlayerRef player : TACTICS_outfield(*owner.team))
    {
        const Vector3 position = PLAYER_getPosition(*player);
        const float score = range - MATCHMATH_octagonalDistance(position, point);
        // A negative dot product means that player and point lie more than a quarter turn apart as
        // seen from the ball.
        if (score <= best.score || player == owner || AI_isCentralDefender(*player) ||
            AI_dotXZ(position - ball, point - ball) < 0 ||
            (forwardsStay && goal.depthOf(TACTICS_ordersOf(*player).formationTarget) < goal.depthOf(point)))
            continue;
        if (std::ranges::find(chosen, player, &Supporter::player) == chosen.end())
            best = {player, score};
    }
    return best;
}

// Must run before any of the new points is marked as taken, because it stops at the first taken
// one. After each round no player serves two points; a point may be left without anyone.
Supporters chooseSupporters(const MatchPlayer& owner, const std::array<SupportPoint, 3>& points)
{
    Supporters chosen;
    for (std::size_t i = 0; i < points.size() && !points[i].taken; i++)
    {
        chosen[i] = findSupporter(owner, points[i].point);
        for (std::size_t earlier = 0; earlier < i; earlier++)
        {
            if (!chosen[i].player || chosen[earlier].player != chosen[i].player)
                continue;
            // Two points want the same player: he goes where the two of them are served best.
            const Supporter forEarlier = findSupporter(owner, points[earlier].point, chosen);
            const Supporter forThis = findSupporter(owner, points[i].point, chosen);
            // If the shared player scores 500 for the earlier point and 450 for this one, and the
            // substitutes 100 and 300, then 500 + 300 beats 450 + 100: he stays with the earlier
            // point. A tie also leaves him there. Both searches exclude everyone chosen so far, so
            // a substitute cannot cause a new clash.
            if (chosen[earlier].score + forThis.score >= chosen[i].score + forEarlier.score)
                chosen[i] = forThis;
            else
                chosen[earlier] = forEarlier;
        }
    }
    return chosen;
}

} // namespace

void TACTICS_holdOnside(const MatchTeam& team)
{
    constexpr float insideOwnHalf = 240;
    const GoalEnd goal = GoalEnd::attackedBy(team);
    // The halfway line lies at a depth of halfLength, so adding to it leads back into the team's
    // own half.
    const float backLine = goal.zAtDepth(match().pitch.halfLength + insideOwnHalf);
    for (const PlayerRef player : TACTICS_outfield(team))
    {
        // A reference into the orders: the target is changed in place, and only along the pitch.
        float& z = TACTICS_ordersOf(*player).formationTarget.z;
        z = goal.noDeeperThan(AI_isCentralDefender(*player) ? backLine : match().tactics.offsideLine, z);
    }
}

void TACTICS_countBeyondBall(const MatchTeam& attackers)
{
    constexpr float clearly = 320;
    const GoalEnd goal = GoalEnd::attackedBy(attackers);
    // With the ball at a depth of 2000, players at less than 1680 count. Both teams are measured
    // towards the same goal, so the defenders counted are those between the ball and the goal they
    // defend.
    const float depth = goal.depthOf(match().ball.position) - clearly;
    const auto count = [&](const MatchTeam& team)
    {
        return int(std::ranges::count_if(TACTICS_outfield(team), [&](PlayerRef player)
                                         { return goal.depthOf(PLAYER_getPosition(*player)) < depth; }));
    };
    match().tactics.attackersBeyondBall = count(attackers);
    match().tactics.defendersBeyondBall = count(*attackers.opponent);
}

void TACTICS_supportPosition(const MatchPlayer& player)
{
    TacticalOrders& orders = TACTICS_ordersOf(player);
    const Vector3 slot = orders.formationTarget;
    bool facesBall = true;
    if (TACTICS_isTargetAcrossBall(player, slot, GoalEnd::attackedBy(*player.team)))
        stayAheadOfBall(player, slot);
    else
        facesBall = goToSlot(player, slot);
    // He turns to the slot only if goToSlot said so and he is at least running; at a slower pace
    // he watches the ball.
    orders.facePoint = facesBall || orders.pace < kPaceRun ? match().ball.position : slot;
    // Reads orders.target, so it has to follow the branches above, which choose the target.
    orders.urgency = TACTICS_formationUrgency(player, orders.target);
    orders.arrives = true;
    orders.goalSide = false;
    // A player beyond the touchline hurries back. This comes last, so that the pace and urgency
    // set above do not replace it.
    if (std::fabs(PLAYER_getPosition(player).x) > match().pitch.halfWidth)
        TACTICS_hurry(player, kPaceSprint, kUrgencyUtmost);
}

void TACTICS_assignSupportPoints(const MatchPlayer& owner)
{
    // Refers to the shared array itself, so the marks made below are seen by findFreeSupportPoint.
    // Each call replaces the points, and earlier claims are lost with them.
    auto& points = match().tactics.supportPoints = findSupportPoints(owner);
    const Supporters supporters = chooseSupporters(owner, points);
    for (std::size_t i = 0; i < points.size(); i++)
    {
        const PlayerRef player = supporters[i].player;
        const Vector3 point = points[i].point;
        // A point skipped here is not marked as taken, so a player in stayAheadOfBall may still
        // claim it once it is onside.
        if (!player || !isOnside(point, GoalEnd::attackedBy(*owner.team)))
            continue;
        points[i].taken = true;
        TACTICS_setTarget(point, *player, TargetMode::supportPoint);
        TacticalOrders& orders = TACTICS_ordersOf(*player);
        const float way = MATCHMATH_octagonalDistance(PLAYER_getPosition(*player), point);
        orders.sentOnRun = true;
        orders.facePoint = match().ball.position;
        orders.pace = std::min(way / kSupportFullPaceFrom, 1.0f) * kPaceFast;
        orders.urgency = kUrgencyCalm;
    }
}
