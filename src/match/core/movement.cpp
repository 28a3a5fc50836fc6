/*
 * Works out where a point lies relative to a player's facing, how long a run takes and how far a
 * player stands beyond the offside line. The run estimate adds the turn to
 * MATCHMATH_timeToTravel(), which assumes constant acceleration and then a steady speed. Nothing
 * here changes the match state.
 */
#include "match/core/movement.h"

#include "match/core/search.h"

static constexpr float kRunAcceleration = 0.4f;

FacingSector PLAYER_getFacingDifference(const MatchPlayer& player, Vector3 point)
{
    // Wrapping gives the shorter way round: facing 0.9 and bearing 0.1 differ by -0.8, which
    // becomes 0.2, so left.
    const float turn = MATCHMATH_wrapTurn(PLAYER_angleToPoint(player, point) - PLAYER_getFacing(player));
    if (std::fabs(turn) < 0.125f)
        return FacingSector::ahead;
    if (std::fabs(turn) > 0.375f)
        return FacingSector::behind;
    return turn > 0 ? FacingSector::left : FacingSector::right;
}

float MATCHMATH_timeToTravel(float startSpeed, float distance, float endSpeed)
{
    const float acceleration = endSpeed < startSpeed ? -kRunAcceleration : kRunAcceleration;
    const float frames = (endSpeed - startSpeed) / acceleration;
    const float covered = (endSpeed + startSpeed) / 2 * frames;
    // The end speed is not reached within the distance, so solve for the time: from 0 towards 8
    // over 20 units takes 10 frames.
    if (covered >= distance)
        return (std::sqrt(std::max(startSpeed * startSpeed + 2 * acceleration * distance, 0.0f)) -
                startSpeed) /
               acceleration;
    return endSpeed > 0 ? frames + (distance - covered) / endSpeed : std::numeric_limits<float>::max();
}

float PLAYER_timeToTurnAndRun(float facing, float bearing, float speed, float topSpeed, float distance)
{
    constexpr float runningSpeed = 4, runningTurnRate = 0.02f, walkingTurnRate = 0.06f;
    const float turning =
        MATCHMATH_absWrapTurn(bearing - facing) / (speed > runningSpeed ? runningTurnRate : walkingTurnRate);
    // Speed gained while turning counts, but ground covered meanwhile does not.
    const float speedThen = std::min(speed + turning * kRunAcceleration, topSpeed);
    return turning + MATCHMATH_timeToTravel(speedThen, std::max(distance, 0.0f), topSpeed);
}

float PLAYER_offsideDepth(const MatchPlayer& player)
{
    const MatchTeam& team = *player.team;
    const float z = PLAYER_getPosition(player).z, forward = TEAM_forwardSign(team);
    if (FIELD_isInHalf(team.defendedEnd, z) || !team.opponent->deepestOutfield)
        return kNotOffside;
    const PlayerRef secondLast = TEAM_findNearestInDepthExcept(
        team.opponent->index, TEAM_attackedGoal(team).z, {.unavailable = false});
    if (!secondLast)
        return kNotOffside;
    // Multiplying by the forward sign makes larger values lie nearer the attacked goal for both
    // teams.
    float line = PLAYER_getPosition(*secondLast).z * forward;
    if (match().ball.possessor)
        line = std::max(line, match().ball.position.z * forward);
    return z * forward - line;
}
