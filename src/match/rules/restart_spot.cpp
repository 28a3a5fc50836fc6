#include "match/rules/restart_spot.h"

#include "match/core/match.h"
#include "match/pitch/zones.h"
#include "match/rules/practice.h"
#include "match/rules/state.h"
#include "system/print.h"

static Vector3 cornerSpot()
{
    const PitchModel& pitch = match().pitch;
    Vector3 near = match().ball.outPoint;
    if (PRACTICE_isCorner(match().state.practiceMode))
        near.z = -pitch.goalLineZ[RULES_practiceTeam().defendedEnd];
    return FIELD_cornerKickSpot(near);
}

// Set plays are rehearsed from the centres of the pitch zones, so the ball is moved there. In its own half a
// team has no set plays, and kicks from where the foul was.
static Vector3 freeKickSpot()
{
    const FoulRecord& foul = match().foul;
    const float goalAreaLine = match().pitch.goalAreaLine;
    const int ownEnd = match().teams[match().state.restartTeam].defendedEnd;
    if (FIELD_isInHalf(ownEnd, foul.position.z))
        return {foul.position.x, 0, std::clamp(foul.position.z, -goalAreaLine, goalAreaLine)};
    return AI_pitchZoneCentre(foul.position).value_or(foul.position);
}

Vector3 RULES_computeRestartSpot(PlayState restart)
{
    constexpr float throwerOutside = 32;
    const Vector3 out = match().ball.outPoint;
    const int ownEnd = match().teams[match().state.restartTeam == 1].defendedEnd;
    switch (restart)
    {
    case PlayState::kickOff:
        return {};
    case PlayState::throwIn:
        return {out.x + std::copysign(throwerOutside, out.x), 0, out.z};
    case PlayState::cornerKick:
        return cornerSpot();
    case PlayState::goalKick:
        return FIELD_goalKickSpot(out);
    case PlayState::penaltyKick:
        return match().pitch.penaltySpots[1 - ownEnd];
    case PlayState::freeKick:
        return freeKickSpot();
    case PlayState::shootoutKick: // both teams count as defending the goal that is used
        return match().pitch.penaltySpots[ownEnd];
    default:
        return {out.x, 0, out.z};
    }
}

static Vector3 clampToLines(Vector3 point, float beyond)
{
    const float x = match().pitch.halfWidth + beyond, z = match().pitch.halfLength + beyond;
    return {std::clamp(point.x, -x, x), 0, std::clamp(point.z, -z, z)};
}

Vector3 REFEREE_findRestartPosition(PlayState restart)
{
    constexpr float farthestOutside = 64, clearOfLines = 80;
    PRINT_message("Referee find Restart Position function\n");
    if (restart != PlayState::freeKick)
        return clampToLines(RULES_computeRestartSpot(restart), farthestOutside);
    Vector3 spot = clampToLines(match().foul.position, -clearOfLines);
    if (std::fabs(spot.x) < PitchModel::kGoalAreaHalfWidth)
        spot.z = std::clamp(spot.z, -match().pitch.goalAreaLine, match().pitch.goalAreaLine);
    return spot;
}
