/*
 * Measures all players on the pitch from one reference point and judges the line to goal, into a
 * single record shared by both teams. CPUAI_snapshotOf refills that record when the holder or the
 * frame has changed. A reference kept from an earlier call therefore shows the new holder's values
 * after a call for another player.
 */
#include "ai/team/decide/snapshot.h"

#include "ai/player/receive/reach.h"
#include "ai/player/situation.h"
#include "ai/team/space/regions.h"
#include "match/core/movement.h"
#include "match/core/search.h"

// Beyond this distance from the goal everybody who is well ahead of the shooter counts as in his way. Within
// it the triangle to the goal is looked at.
static constexpr float kLongShotDistance = 1200;

static OffsetRecord offsetTo(Vector3 point, Vector3 reference)
{
    const PlaneHeading way = PLANE_distanceheading(point, reference);
    return {way.distance, MATCHMATH_wrapTurn(way.heading)};
}

ShotLine AI_shotLineBlockers(const MatchPlayer& player, Vector3 point)
{
    constexpr float keeperCover = 300, wellAhead = 200, corridorHalfWidth = 400, levelWithin = 50;
    const MatchTeam& opponents = *player.team->opponent;
    const Vector3 goal = TEAM_attackedGoal(*player.team);
    ShotLine line{.goal = offsetTo(goal, point)};
    const PlayerRef keeper = TEAM_getGoalkeeper(opponents.index);
    // A keeper no nearer to the goal than the point does not guard it, and the blockers are then
    // left at 0 without a count.
    if (!keeper || PLAYER_distanceTo(*keeper, goal) >= line.goal.distance)
        return line;

    line.guard = keeper;
    // The opponents are measured against a spot 300 in front of the keeper, towards the point.
    const Vector3 guardPoint =
        PLANE_offset(PLAYER_getPosition(*keeper), keeperCover, PLAYER_angleToPoint(*keeper, point));
    const float own = PLAYER_distanceTo(player, guardPoint);
    for (const PlayerRef opponent : opponents.onPitch())
    {
        const Vector3 position = PLAYER_getPosition(*opponent);
        const float distance = MATCHMATH_planarDistance(position, guardPoint);
        // With the player 900 from that spot, an opponent at 650 covers, since 850 < 900, but one
        // at 750 does not.
        const bool covers = distance + wellAhead < own && line.goal.distance > kLongShotDistance;
        // The z test takes men nearer to the end of the pitch than the point, or up to 50 behind
        // it.
        const bool inCorridor = distance < own && std::fabs(position.x - point.x) < corridorHalfWidth &&
                                std::fabs(position.z) > std::fabs(point.z) - levelWithin;
        // Adds 1 at most for each man, even if both tests hold.
        line.blockers += opponent != keeper && (covers || inCorridor);
    }
    return line;
}

// Adds the opponents inside the triangle from the point to the middle of the goal to `line`. Returns true if
// there is no outfield player among them.
static bool CPUAI_fineShotLaneTest(Vector3 point, const MatchTeam& team, ShotLine& line)
{
    constexpr float coneInArea = 10, coneOutside = 8;
    const VoronoiDiagram cone = AISPACE_buildCone(point, TEAM_attackedGoal(team),
                                                  FIELD_isInAnyPenaltyArea(point) ? coneInArea : coneOutside);
    // `line` may already hold blockers, so only an increase shows that someone stands in the
    // triangle.
    const int before = line.blockers;
    for (const PlayerRef opponent : team.opponent->onPitch())
    {
        if (!AISPACE_regionContains(0, cone, PLAYER_getPosition(*opponent)))
            continue;
        if (opponent->isKeeper())
            line.guard = opponent;
        else
            line.blockers++;
    }
    return line.blockers == before;
}

void CPUAI_takeSnapshot(const MatchPlayer& holder)
{
    constexpr float framesAhead = 20;
    const bool onBall = holder.task == Task::receiveBall || holder.task == Task::shield;
    // While he receives or shields the ball, everything is measured from where it is to be played
    // and not from his own position.
    const Vector3 reference = onBall ? AI_ballTargetPoint() : PLAYER_getPosition(holder);
    CpuSnapshot& view = match().decision.snapshot;
    view.holder = holder;
    view.frame = match().state.clock.frame;
    view.reference = reference;
    for (const PlayerRef mate : holder.team->onPitch())
        view.mates[mate->slot] = offsetTo(PLAYER_getPosition(*mate), reference);
    for (const PlayerRef opponent : holder.team->opponent->onPitch())
    {
        view.opponents[opponent->slot] = offsetTo(PLAYER_getPosition(*opponent), reference);
        view.opponentsAhead[opponent->slot] =
            offsetTo(ACTOR_of(*opponent).predictPosition(framesAhead), reference);
    }
    view.shot = AI_shotLineBlockers(holder, reference);
    // Within 1200 the triangle gives a second chance to a lane that the coarse test found blocked.
    // It also changes view.shot: its blockers come on top of those already counted, and a keeper
    // inside becomes the guard.
    view.clearShot = view.shot.blockers == 0 || (view.shot.goal.distance < kLongShotDistance &&
                                                 CPUAI_fineShotLaneTest(reference, *holder.team, view.shot));
}

const CpuSnapshot& CPUAI_snapshotOf(const MatchPlayer& holder)
{
    const CpuSnapshot& view = match().decision.snapshot;
    if (view.holder != holder || view.frame != match().state.clock.frame)
        CPUAI_takeSnapshot(holder);
    return view;
}

bool CPUAI_isShotLaneClear(const MatchTeam& team, Vector3 point)
{
    const CpuSnapshot& view = match().decision.snapshot;
    // A snapshot of this frame for the same team answers for its own reference point, and `point`
    // is then not used.
    if (view.frame == match().state.clock.frame && view.holder->team == team)
        return view.clearShot;
    ShotLine discarded;
    return CPUAI_fineShotLaneTest(point, team, discarded);
}
