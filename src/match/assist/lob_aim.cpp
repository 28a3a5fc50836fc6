#include "match/assist/lob_aim.h"

#include "match/assist/kick_request.h"
#include "match/control/queries.h"
#include "match/core/movement.h"
#include "system/random.h"
#include "system/settings.h"

LobRange ASSIST_lobRange()
{
    return {MATCHMATH_feetToUnits(VAR_getfloat("MIN_USER_LOB_DIST")),
            MATCHMATH_feetToUnits(VAR_getfloat("MAX_USER_LOB_DIST")),
            MATCHMATH_feetToUnits(VAR_getfloat("MIN_USER_LOB_HEIGHT")),
            MATCHMATH_feetToUnits(VAR_getfloat("MAX_USER_LOB_HEIGHT"))};
}

LobRange ASSIST_throughLobRange()
{
    LobRange range = ASSIST_lobRange().flattened();
    range.shortest = MATCHMATH_feetToUnits(VAR_getfloat("MIN_USER_LOBTHROUGH_DIST"));
    range.longest = MATCHMATH_feetToUnits(VAR_getfloat("MAX_USER_LOBTHROUGH_DIST"));
    return range;
}

LobAim ASSIST_lobWithApex(Vector3 target, float apex)
{
    constexpr float leastRise = 4;
    const Vector3 ball = match().ball.position;
    return {target, BALL_framesForLob(ball, target, std::max(apex, ball.y + leastRise))};
}

static LobAim aimAlong(const MatchPlayer& player, float direction, float length, float apex)
{
    return ASSIST_lobWithApex(PLANE_offset(PLAYER_getPosition(player), length, direction), apex);
}

// The computer drives most of its high balls flat.
static bool computerKicksFlat(const MatchPlayer& player)
{
    constexpr int flatPercent = 70;
    return !player.team->humanControllers && RAND_percent() < flatPercent;
}

LobAim ASSIST_aimUserLob(const MatchPlayer& player, float direction, float power)
{
    const LobRange range = computerKicksFlat(player) ? ASSIST_lobRange().flattened() : ASSIST_lobRange();
    return aimAlong(player, direction, range.length(power), range.apex(power));
}

static float ASSIST_blendTurn(float from, float to, float share)
{
    return MATCHMATH_wrapTurn(from + MATCHMATH_wrapTurn(to - from) * share);
}

LobAim ASSIST_aimCross(const MatchPlayer& player, float direction, float power)
{
    constexpr float weakPower = 0.33f, weakCrossApex = 240, farthestBehindSpot = 96;
    const Vector3 spot = match().pitch.penaltySpots[1 - player.team->defendedEnd];
    const bool flat = CONTROL_teamAction10(player) || computerKicksFlat(player);
    const LobRange range = flat ? ASSIST_lobRange().flattened() : ASSIST_lobRange();
    // However long the gauge, the ball comes down just behind the penalty spot and doesn't fly over the box.
    const float longest = std::max(PLAYER_distanceTo(player, spot) + farthestBehindSpot, range.shortest);
    return aimAlong(
        player,
        ASSIST_blendTurn(PLAYER_angleToPoint(player, spot), direction, VAR_getfloat("CROSS_ANGLE_SCALE")),
        std::min(range.length(power), longest),
        std::max(range.apex(power), power < weakPower ? weakCrossApex : 0));
}

LobAim ASSIST_aimThroughLob(const MatchPlayer& player, float direction, float power)
{
    const LobRange range = ASSIST_throughLobRange();
    return aimAlong(player, direction, range.length(power), range.apex(power));
}

float ASSIST_curlTowards(const MatchPlayer& kicker, Vector3 target)
{
    constexpr float curl = 0.045f, nearlyBackwards = 4.0f / 9;
    const float askew =
        MATCHMATH_wrapTurn(PLAYER_getFacing(kicker) - MATCHMATH_heading(match().ball.position, target));
    return std::fabs(askew) > kAssistAngle && std::fabs(askew) < nearlyBackwards ? std::copysign(curl, -askew)
                                                                                 : 0;
}

bool ASSIST_isCutBackSituation(const MatchPlayer& kicker, Vector3 target)
{
    return CONTROL_isInCrossingZone(PLAYER_getPosition(kicker), *kicker.team) &&
           FIELD_isInPenaltyArea(target, 1 - kicker.team->defendedEnd);
}
