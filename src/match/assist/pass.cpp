#include "match/assist/pass.h"

#include "ai/player/receive/kick_starters.h"
#include "ai/team/decide/execute.h"
#include "match/assist/kick_request.h"
#include "match/assist/receiver_rating.h"
#include "match/control/sniper_mode.h"
#include "match/control/stick.h"
#include "match/control/waiting_press.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "system/settings.h"

namespace
{

constexpr int kPassLockFrames = 20; // after a pass has been asked for, further presses are ignored

// The sector around the wanted direction in which a receiver is sought.
struct PassCone
{
    Vector3 origin; // where the ball is played
    float direction, halfAngle;
    float nearest, farthest;
};

// Returns where the player has the ball, or where he will meet it.
Vector3 kickPointOf(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    const bool isComing = !match().ball.possessor && plan && plan->arrivalFrame >= match().state.clock.frame;
    return isComing ? plan->arrivalPoint : match().ball.position;
}

PassCone passCone(const MatchPlayer& passer, float direction, bool shortPass, PassMode mode)
{
    const float angleScale = mode == PassMode::widened ? 1.5f : 1,
                rangeScale = mode == PassMode::widened ? 0.8f : 1;
    const float farthest = shortPass ? VAR_getfloat("SMART_SHORT_PASS_ASSISTED_DISTANCE_MAX")
                                     : VAR_getfloat("SMART_PASS_ASSISTED_DISTANCE_MAX");
    return {kickPointOf(passer), direction,
            MATCHMATH_degreesToTurns(VAR_getfloat("SMART_PASS_ASSISTED_ANGLE_MAX")) * angleScale,
            MATCHMATH_feetToUnits(VAR_getfloat("SMART_PASS_ASSISTED_DISTANCE_MIN")) * rangeScale,
            MATCHMATH_feetToUnits(farthest) * rangeScale};
}

bool canTakePass(const MatchPlayer& mate)
{
    constexpr int torsoBone = 3;
    constexpr float uprightHeight = 48;
    switch (mate.task)
    {
    case Task::setPiecePhase:
    case Task::knockedDown:
    case Task::tackleContact:
    case Task::tacklerFall:
        return false;
    case Task::injuredDown: // also the task of a player who only plays a move out
        return ACTOR_of(mate).getBoneWorldPosition(torsoBone).position.y > uprightHeight;
    default:
        return true;
    }
}

bool ASSIST_isPassCandidate(const MatchPlayer& mate, const PassCone& cone)
{
    constexpr float lengthwaysShare = 0.7f;
    const PlaneDifference way = PLANE_approxdistance(PLAYER_getPosition(mate), cone.origin);
    return (mate.isKeeper() || std::fabs(way.dz) <= lengthwaysShare * cone.farthest) &&
           way.length >= cone.nearest && way.length <= cone.farthest &&
           MATCHMATH_absWrapTurn(MATH_atan2(way.dx, way.dz) - cone.direction) <= cone.halfAngle;
}

// Scores are at most 0, which a team-mate gets who stands in the wanted direction at the ideal distance.
float ASSIST_scorePassCandidate(float distance, float angleOff)
{
    constexpr float idealDistance = 640, nearest = 96, farthest = 2400, widest = 1.0f / 6;
    if (distance > farthest || distance < nearest || angleOff > widest)
        return 0;
    const float excess =
        std::max(angleOff - MATCHMATH_degreesToTurns(VAR_getfloat("SMART_PASS_NO_PENALTY_ANGLE")), 0.0f);
    return -(std::fabs(distance - idealDistance) + VAR_getfloat("ANGLE_BIAS") * excess * excess);
}

bool ASSIST_trySmartPass(MatchPlayer& player, float direction, PassMode mode)
{
    if (!player.controller)
        return false;
    const auto lane = ASSIST_findSmartPassReceiver(player, direction, !match().ball.possessor, mode);
    if (lane)
        CPUAI_executeGroundPass(player, *lane, direction);
    return lane.has_value();
}

float powerIntoSpace(const MatchPlayer& player, float direction)
{
    constexpr float controlled = 0.4f, firstTimeAhead = 0.36f, firstTimeAside = 0.34f,
                    firstTimeBehind = 0.32f;
    constexpr float backPassAngle = 5.0f / 24, backPassExtra = 0.05f;
    const float turn = MATCHMATH_absWrapTurn(direction - PLAYER_getFacing(player));
    const float firstTime = turn < 1.0f / 6   ? firstTimeAhead
                            : turn < 1.0f / 3 ? firstTimeAside
                                              : firstTimeBehind;
    const bool backwards =
        MATCHMATH_absWrapTurn(direction - TEAM_attackHeading(*player.team->opponent)) < backPassAngle;
    return (match().ball.possessor ? controlled : firstTime) + (backwards ? backPassExtra : 0);
}

// Returns the direction turned towards the pitch's centre. Whoever runs along a line with the stick ahead
// means somebody beside him, not the empty space behind the line.
float turnInwards(const MatchPlayer& player, float direction)
{
    constexpr float farthest = 0.2f;
    const float turn = MATCHMATH_wrapTurn(PLAYER_angleToPoint(player, {}) - direction);
    return MATCHMATH_wrapTurn(direction + std::clamp(turn, -farthest, farthest));
}

// Returns how many frames a pass of that length should take. Where it would roll off the pitch it is played
// more softly, at down to half its speed, so that a runner can reach it.
int slowBeforeLine(const MatchPlayer& player, float direction, float length, int frames)
{
    // A free ball rolls about as far as it would go in this time at its first speed.
    constexpr float rollFrames = 120;
    constexpr float step = 0.25f, slowest = 2;
    const float roll = length / float(frames) * rollFrames;
    float slowing = 1;
    while (slowing < slowest &&
           !FIELD_isOnPitch(PLANE_offset(PLAYER_getPosition(player), roll / slowing, direction)))
        slowing += step;
    return int(float(frames) * slowing);
}

// Whoever gives no direction means the nearest team-mate if nobody stands ahead of him.
bool passesToNearest(MatchPlayer& player)
{
    if (CONTROL_getRunDirection(player.controller))
        return false;
    const PlayerRef mate =
        TEAM_findNearestPlayer(player.team->index, PLAYER_getPosition(player),
                               {.except = player, .position = kKeeperPosition, .busy = true});
    return mate && ASSIST_trySmartPass(player, PLAYER_angleToPoint(player, PLAYER_getPosition(*mate)),
                                       PassMode::plain);
}

} // namespace

PassScale::PassScale()
    : shortest(MATCHMATH_feetToUnits(VAR_getfloat("MIN_USER_PASS_DIST"))),
      extraLength(MATCHMATH_feetToUnits(VAR_getfloat("MAX_USER_PASS_DIST"))),
      quickest(VAR_getfloat("MIN_USER_PASS_TIME")), extraFrames(VAR_getfloat("MAX_USER_PASS_TIME"))
{
}

std::optional<PassLaneRecord> ASSIST_findSmartPassReceiver(const MatchPlayer& passer, float direction,
                                                           bool shortPass, PassMode mode)
{
    const PassCone cone = passCone(passer, direction, shortPass, mode);
    PlayerRef best;
    float bestScore = 0;
    for (const PlayerRef mate : passer.team->onPitch())
    {
        if (mate == passer || !ASSIST_isPassCandidate(*mate, cone) || !canTakePass(*mate))
            continue;
        const PlaneHeading way = PLANE_distanceheading(PLAYER_getPosition(*mate), cone.origin);
        const float score =
            ASSIST_scorePassCandidate(way.distance, MATCHMATH_absWrapTurn(way.heading - direction));
        if (!best || score >= bestScore)
        {
            best = mate;
            bestScore = score;
        }
    }
    return best ? std::optional(ASSIST_scoreLanes(passer, *best)) : std::nullopt;
}

void ASSIST_passIntoSpace(MatchPlayer& player, float power, float direction)
{
    const PassScale scale;
    const float length = scale.length(power);
    AI_startGroundPass(player, PLANE_offset(PLAYER_getPosition(player), length, direction),
                       slowBeforeLine(player, direction, length, scale.frames(power)));
}

void ASSIST_chooseUserPassTarget(MatchPlayer& player, PassMode mode)
{
    constexpr float rollFactor = 2.5f; // how much farther than to its target a pass rolls if nobody takes it
    if (!CONTROL_acceptsKick(player) || ASSIST_isBallRunningAway(player))
        return;
    player.passReadyFrame = match().state.clock.frame + kPassLockFrames;
    if (ASSIST_isSniperKick(player))
        return SNIPER_pass(player);
    const float direction = ASSIST_wantedDirection(player), power = powerIntoSpace(player, direction);
    if (ASSIST_trySmartPass(player, direction, mode) || passesToNearest(player) ||
        CONTROL_isRestartOnItsWay(*player.team))
        return;
    const Vector3 end =
        PLANE_offset(PLAYER_getPosition(player), rollFactor * PassScale().length(power), direction);
    if (FIELD_isOnPitch(end) || !ASSIST_trySmartPass(player, turnInwards(player, direction), PassMode::plain))
        ASSIST_passIntoSpace(player, power, direction);
}

void ASSIST_smartPass(MatchPlayer& player)
{
    ASSIST_chooseUserPassTarget(player, PassMode::widened);
}

// Of the kicks within 5 degrees and 0.04 of power of the one asked for, the safest is played. The grid is
// walked from its middle outwards, so that among equally safe kicks the least corrected one wins.
void ASSIST_groundPass(MatchPlayer& player)
{
    constexpr float powerSteps[] = {0, -0.02f, 0.02f, -0.04f, 0.04f};
    constexpr float degreeSteps[] = {0, -1, 1, -2, 2, -3, 3, -4, 4, -5, 5};
    constexpr float clearLane = 1.0f / 24, safest = 0.999f;
    if (!CONTROL_acceptsKick(player))
        return;
    player.passReadyFrame = match().state.clock.frame + kPassLockFrames;
    if (ASSIST_isSniperKick(player))
        return SNIPER_pass(player);

    const PassScale scale;
    const PassRater rater(PLAYER_getPosition(player), *player.team->opponent, clearLane);
    const float wantedPower = ASSIST_gaugePower(player), wantedDirection = ASSIST_wantedDirection(player);
    float bestRating = -1, bestPower = 0, bestDirection = 0;
    for (const float powerStep : powerSteps)
        for (const float degrees : degreeSteps)
        {
            if (bestRating >= safest)
                break;
            const float power = wantedPower + powerStep;
            const float direction = wantedDirection + MATCHMATH_degreesToTurns(degrees);
            if (const float rating = rater.rate({scale.length(power), direction}, float(scale.frames(power)));
                rating > bestRating)
            {
                bestRating = rating;
                bestPower = power;
                bestDirection = direction;
            }
        }
    ASSIST_passIntoSpace(player, bestPower, bestDirection);
}
