// The terms in which the files of the team tactics look at the pitch, so that each rule is written once for
// both ends.
#pragma once

#include "ai/player/situation.h"
#include "ai/team/tactics/orders.h"
#include "ai/team/tactics/state.h"
#include "geom2d/geometry.h"
#include "match/control/queries.h"
#include "match/core/movement.h"

// One of the two goals. A depth is a distance from its goal line; halves and thirds are those of the team
// that defends it.
class GoalEnd
{
public:
    static GoalEnd defendedBy(const MatchTeam& team) { return GoalEnd(team.defendedEnd); }
    static GoalEnd attackedBy(const MatchTeam& team) { return GoalEnd(1 - team.defendedEnd); }

    int index() const { return m_end; }
    Vector3 centre() const { return {0, 0, m_lineZ}; }
    float lineZ() const { return m_lineZ; }

    float depthOf(float z) const { return m_end ? m_lineZ - z : z - m_lineZ; } // negative behind the line
    float depthOf(Vector3 point) const { return depthOf(point.z); }
    float zAtDepth(float depth) const { return m_end ? m_lineZ - depth : m_lineZ + depth; }
    // Returns z, or the limit if z is nearer to the goal line than that.
    float noDeeperThan(float limit, float z) const { return depthOf(z) < depthOf(limit) ? limit : z; }

    bool isInHalf(Vector3 point) const { return FIELD_isInHalf(m_end, point.z); }
    Third thirdOf(Vector3 point) const { return FIELD_getThird(m_end, point.z); }
    bool isInLastQuarter(Vector3 point) const { return depthOf(point) < match().pitch.quarterLength; }

    float distanceTo(Vector3 point) const { return MATCHMATH_planarDistance(centre(), point); }
    float roughDistanceTo(Vector3 point) const { return MATCHMATH_octagonalDistance(centre(), point); }
    float bearingOf(Vector3 point) const { return MATCHMATH_heading(centre(), point); }
    // Returns a vector of this length that points from the point to the centre of the goal.
    Vector3 stepFrom(Vector3 point, float length) const
    {
        return AI_setLengthXZ(AI_diffXZ(centre(), point), length);
    }

private:
    explicit GoalEnd(int end) : m_end(end), m_lineZ(match().pitch.goalLineZ[end]) {}

    int m_end;
    float m_lineZ;
};

inline MatchTeam& TACTICS_attackers()
{
    return match().teams[match().tactics.attackingTeam];
}
inline MatchTeam& TACTICS_defenders()
{
    return match().teams[1 - match().tactics.attackingTeam];
}
inline std::span<const PlayerRef> TACTICS_outfield(const MatchTeam& team)
{
    return team.onPitch().subspan(team.playerCount ? 1 : 0);
}

inline bool TACTICS_isDefender(const MatchPlayer& player)
{
    return LINEUP_groupOf(player.positionCode) == PositionGroup::defence;
}
// Tells whether the player goes where his orders send him.
inline bool TACTICS_followsOrders(const MatchPlayer& player)
{
    return !player.controller && player.task == Task::openPlay;
}
// Tells whether the player has the ball at his feet or is about to receive it.
inline bool TACTICS_isPlayingBall(const MatchPlayer& player)
{
    return player.task == Task::receiveBall || player.task == Task::shield;
}
inline float TACTICS_ballDistance(const MatchPlayer& player)
{
    return PLAYER_distanceTo(player, match().ball.position);
}
// Returns the frames since somebody last gained the ball.
inline int TACTICS_possessionAge()
{
    return match().state.clock.frame - match().ball.possessionChangeFrame;
}
// Returns the length of the longest way along the lines of the pitch, by which costs are scaled to 0..1.
inline float TACTICS_costScale()
{
    return match().pitch.width + match().pitch.length;
}
// Returns how far the way from `from` to `to` deviates from a heading: 0 not at all, 1 by half a turn.
inline float TACTICS_deviation(Vector3 from, Vector3 to, float heading)
{
    return 2 * MATCHMATH_absWrapTurn(MATCHMATH_heading(from, to) - heading);
}
