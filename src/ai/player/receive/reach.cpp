#include "ai/player/receive/reach.h"

#include "ai/team/space/regions.h"
#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "system/settings.h"

// Assumes that the player keeps running as he does for half a second, and then runs to the point at a good
// speed.
float AI_timeToReach(PlayerRef player, Vector3 point)
{
    constexpr float reaction = 30;
    if (!player)
        return 0;
    const Animation::VORNActor& actor = ACTOR_of(*player);
    const Vector3 from = actor.getPosition() + actor.computeVelocity() * reaction;
    const float speed = actor.getCruiseSpeed() + (actor.getMaxSpeed() - actor.getCruiseSpeed()) / 2;
    return MATCHMATH_planarDistance(from, point) / speed + reaction;
}

Vector3 AI_pursuitPoint(const MatchPlayer& pursuer, const MatchPlayer& pursued)
{
    const Vector3 own = PLAYER_getPosition(pursuer), other = PLAYER_getPosition(pursued);
    const Vector3 goal = match().pitch.goalCentres[pursuer.team->defendedEnd];
    const float even = PLAYER_getSprintSpeed(pursuer) / PLAYER_getSprintSpeed(pursued);
    Vector3 step = AI_diffXZ(other, goal) / 2, point = goal + step;
    float high = even + 0.05f, low = even - 0.15f;
    for (int halving = 0; halving < 10; halving++)
    {
        step /= 2;
        const float toOwn = AI_dotXZ(point - own, point - own),
                    toOther = AI_dotXZ(point - other, point - other);
        // Close to the opponent he must be there first; far from him he may be a little late.
        if (toOther < 160 * 160)
            high = even, low = even - 0.1f;
        else if (toOther > 480 * 480)
            high = even + 0.2f, low = even;
        if (toOwn > high * toOther)
            point -= step;
        else if (toOwn < low * toOther)
            point += step;
        else
            break;
    }
    return point;
}

GoalMouth AI_goalMouthAngles(const MatchPlayer& player)
{
    const Vector3 goal = match().pitch.goalCentres[player.team->defendedEnd];
    const Vector3 toPost{1.2f * PitchModel::kGoalMouthHalfWidth, 0, 0};
    const float one = MATCHMATH_heading(match().ball.position, goal + toPost);
    const float half = MATCHMATH_wrapTurn(MATCHMATH_heading(match().ball.position, goal - toPost) - one) / 2;
    return {MATCHMATH_wrapTurn(one + half), std::fabs(half)};
}

static float zoneDistance(Vector3 position, Vector3 goal, ZoneReach kind)
{
    const float toGoal = MATCHMATH_octagonalDistance(position, goal);
    if (kind == ZoneReach::near)
        return std::clamp(0.2f * toGoal, 64.0f, 256.0f);
    // So steep that only the man on the ball stays below the upper limit.
    constexpr float perUnitFromBall[] = {19660, 16384, 13107};
    const float byBall =
        MATCHMATH_planarDistance(position, match().ball.position) * perUnitFromBall[int(kind)];
    return std::min(std::clamp(byBall, 256.0f, 960.0f), std::clamp(0.3f * toGoal, 160.0f, 960.0f));
}

Vector3 TACTICS_zoneTarget(const MatchPlayer& player, ZoneReach kind)
{
    const Vector3 position = PLAYER_getPosition(player);
    const Vector3 goal = match().pitch.goalCentres[1 - player.team->defendedEnd];
    const float bearing = MATCHMATH_heading(position, goal);
    float turn = MATCHMATH_wrapTurn(PLAYER_getFacing(player) - bearing);
    if (std::fabs(turn) > 0.25f)
        turn = std::copysign(0.5f, turn) - turn;
    return PLANE_offset(position, zoneDistance(position, goal, kind), bearing + turn);
}

static VoronoiDiagram buildTriangle(Vector3 apex, Vector3 baseCentre, float halfBase)
{
    const Vector3 way = baseCentre - apex;
    const Vector3 aside = AI_setLengthXZ({way.z, 0, -way.x}, halfBase);
    return VORONOI_makePolygon(std::array{AISPACE_toWhole(apex), AISPACE_toWhole(baseCentre + aside),
                                          AISPACE_toWhole(baseCentre - aside)});
}

VoronoiDiagram AISPACE_buildCone(Vector3 apex, Vector3 baseCentre, float width)
{
    if (width == 0 || MATCHMATH_planarDistance(apex, baseCentre) < 1)
        return {};
    return buildTriangle(apex, baseCentre, 8 * width);
}

VoronoiDiagram AISPACE_buildConeByDistance(Vector3 apex, Vector3 baseCentre, float width)
{
    const float length = MATCHMATH_planarDistance(apex, baseCentre);
    if (width == 0 || length == 0)
        return {};
    return buildTriangle(apex, baseCentre, 8 * length / width);
}

VoronoiDiagram AISPACE_buildTackleReach(Vector3 position, float heading)
{
    const int degrees[] = {VAR_getint("TACKLE_ANGLE_1"), VAR_getint("TACKLE_ANGLE_2"),
                           VAR_getint("TACKLE_ANGLE_3"), 0};
    const int feet[] = {VAR_getint("TACKLE_LENGTH_1"), VAR_getint("TACKLE_LENGTH_2"),
                        VAR_getint("TACKLE_LENGTH_3"), VAR_getint("TACKLE_LENGTH_4")};
    std::array<VoronoiPoint, 8> corners{AISPACE_toWhole(position)};
    for (std::size_t i = 0; i < std::size(feet); i++)
    {
        const float turn = MATCHMATH_degreesToTurns(float(degrees[i]));
        const float length = MATCHMATH_feetToUnits(float(feet[i]));
        corners[1 + i] = AISPACE_toWhole(PLANE_offset(position, length, heading - turn));
        corners[7 - i] = AISPACE_toWhole(PLANE_offset(position, length, heading + turn));
    }
    return VORONOI_makePolygon(corners);
}

bool AISPACE_inTackleReach(const MatchPlayer& tackler, const MatchPlayer& target)
{
    const VoronoiDiagram reach =
        AISPACE_buildTackleReach(PLAYER_getPosition(tackler), PLAYER_getFacing(tackler));
    return AISPACE_regionContains(0, reach, PLAYER_getPosition(target));
}
