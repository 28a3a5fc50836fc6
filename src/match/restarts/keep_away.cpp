#include "match/restarts/keep_away.h"

#include "ai/player/steering.h"
#include "ai/team/formation/slots.h"
#include "geom2d/geometry.h"
#include "match/core/movement.h"
#include "system/power.h"

static float restartDistance()
{
    constexpr float atThrowIn = 192;
    return match().state.playState == PlayState::throwIn ? atThrowIn : PitchModel::kCentreCircleRadius;
}

static bool mustLeavePenaltyArea(PlayState state)
{
    return state == PlayState::goalKick || state == PlayState::penaltyKick ||
           state == PlayState::shootoutKick;
}

static bool isInOwnHalf(const MatchPlayer& player)
{
    return FIELD_isInHalf(player.team->defendedEnd, PLAYER_getPosition(player).z);
}

bool PLAYER_isFarEnoughFromRestart(Vector3 point)
{
    return MATCHMATH_octagonalDistance(point, match().ball.restartSpot) >= restartDistance();
}

// Returns where the way from one point to the other first meets the circle, or else the way's end.
static Vector3 stopAtCircle(Vector3 from, Vector3 to, Vector3 centre, float radius)
{
    const Vector3 way = AI_diffXZ(to, from), offset = AI_diffXZ(from, centre);
    const float room = AI_dotXZ(offset, offset) - radius * radius;
    if (room < 0) // he is on his way out
        return to;
    const QuadraticRoots roots = MATH_solvequadratic(AI_dotXZ(way, way), 2 * AI_dotXZ(way, offset), room);
    if (roots.count < 2)
        return to;
    const float first = std::min(roots.root[0], roots.root[1]);
    return first >= 0 && first < 1 ? from + way * first : to;
}

static bool mustKeepAway(const MatchPlayer& player)
{
    const MatchState& state = match().state;
    if (!(state.flags & kMatchStoppage) || player.task == Task::setPiecePhase)
        return false;
    return player.team->index != state.restartTeam ||
           (state.playState == PlayState::kickOff && player.task == Task::openPlay);
}

void PLAYER_keepAwayFromRestart(const MatchPlayer& player)
{
    constexpr float marginWhileSetUp = 32, pushMargin = 48, pushSpeed = 3;
    const MatchState& state = match().state;
    const Vector3 position = PLAYER_getPosition(player), target = ACTOR_of(player).getMoveTarget();
    const Vector3 spot = match().ball.restartSpot;
    if (state.playState == PlayState::kickOff && !isInOwnHalf(player))
        return;
    if (mustLeavePenaltyArea(state.playState))
    {
        if (!player.isKeeper() && player != state.marker.taker)
            AI_setSteerTarget(player, FIELD_keepOutOfPenaltyArea(position, target, match().ball.position));
        return;
    }
    if (!mustKeepAway(player))
        return;
    const float radius = restartDistance() + (state.flags & kMatchRefereeBusy ? marginWhileSetUp : 0);
    if (MATCHMATH_planarDistance(target, spot) >= radius)
        return AI_setSteerTarget(player, stopAtCircle(position, target, spot, radius));
    // A target on the spot itself has no direction: he then backs away towards his own goal.
    const Vector3 outwards = target == spot ? match().pitch.goalCentres[player.team->defendedEnd] : target;
    AI_setSteerTarget(player, PLANE_offset(spot, radius + pushMargin, MATCHMATH_heading(spot, outwards)));
    AI_setSpeed(player, pushSpeed);
}

static bool holdsRestartUp(const MatchPlayer& player)
{
    const MatchState& state = match().state;
    const Vector3 position = PLAYER_getPosition(player);
    const bool tooNear = state.flags & kMatchStoppage && !PLAYER_isFarEnoughFromRestart(position);
    if (state.playState == PlayState::kickOff)
        return tooNear || !isInOwnHalf(player);
    if (mustLeavePenaltyArea(state.playState))
        return match().ball.position.z * position.z > 0 && FIELD_isInAnyPenaltyArea(position);
    return tooNear && player.team->index != state.restartTeam;
}

bool TASK_isAtRestartPosition(MatchPlayer& player)
{
    constexpr int patienceFrames = 750;
    const PlayState state = match().state.playState;
    if (state > PlayState::shootoutKick)
        player.subStateFrames = 0;
    else if (player.subStateFrames <= patienceFrames && holdsRestartUp(player))
    {
        player.flags |= kPlayerNotInPlace;
        AI_setSteerTarget(player, FORMATION_slotTarget(player, state));
        return false;
    }
    player.flags &= ~kPlayerNotInPlace;
    return true;
}

static constexpr float kSlowestShare = 0.1f;

static bool isRestartInPlay(PlayState state)
{
    return state >= PlayState::throwIn && state <= PlayState::freeKick;
}

// A player far behind the ball, as his team attacks, need not hurry.
static float PLAYER_jogFactor(const MatchPlayer& player, float speed)
{
    constexpr float strollingDepth = 350;
    const PlayState state = match().state.playState;
    if (!isRestartInPlay(state) && state != PlayState::open)
        return speed;
    const float behindBall =
        (match().ball.position.z - PLAYER_getPosition(player).z) * TEAM_forwardSign(*player.team);
    return speed * std::clamp(1 - behindBall / strollingDepth, kSlowestShare, 1.0f);
}

// Returns the share of his speed that is left so near his target.
static float approachShare(const MatchPlayer& player)
{
    const PlayState state = match().state.playState;
    const float distance = AI_distanceToTarget(player);
    if (isRestartInPlay(state))
        return 0.5f + distance * 0.01f;
    if (state != PlayState::open)
        return 1;
    const float targetZ = ACTOR_of(player).getMoveTarget().z;
    const bool onBallsSide =
        (PLAYER_getPosition(player).z - targetZ) * (match().ball.position.z - targetZ) > 0;
    return 0.35f + distance * (onBallsSide ? 0.03f : 0.005f);
}

float PLAYER_restartMoveSpeed(const MatchPlayer& player, float speed)
{
    if (player.isKeeper())
        return ACTOR_of(player).getSpeedRequest();
    if (player.controller)
        speed = PLAYER_getSpeed(player);
    else if (player.offsideDepth != 0)
        speed = AI_maxSpeed(player);
    else
        speed = PLAYER_jogFactor(player, speed);
    return speed * std::min(approachShare(player), 1.0f);
}

Vector3 TASK_clampKickOffHalf(const MatchPlayer& player, Vector3 point)
{
    constexpr float fromHalfwayLine = 32;
    const float forward = TEAM_forwardSign(*player.team);
    if (match().state.playState == PlayState::kickOff && point.z * forward > -fromHalfwayLine)
        point.z = -fromHalfwayLine * forward;
    return point;
}
