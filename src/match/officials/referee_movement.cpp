#include "match/officials/referee_movement.h"

#include "ai/player/set_piece/set_pieces.h"
#include "ai/team/tactics/state.h"
#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/match.h"
#include "match/officials/signals.h"
#include "match/rules/state.h"

// Speeds in units a frame.
static constexpr float kRefereeTopSpeed = 6, kRefereeWalk = 3;

// In open play he keeps between these distances from the ball.
static constexpr float kTooNearBall = 480, kTooFarFromBall = 720;

static Vector3 diagonalAt(float z)
{
    return {z * 0.5f, 0, z};
}

// Pushes the point away from the players near it. Returns whether there were any.
static bool REFEREE_avoidPlayers(Vector3& point)
{
    constexpr float radius = 192;
    const Vector3 centre = point;
    bool pushed = false;
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
        {
            const Vector3 position = PLAYER_getPosition(*player);
            const float distance = MATCHMATH_planarDistance(centre, position);
            if (distance >= radius)
                continue;
            point += (centre - position) * ((radius - distance) / (distance + 0.01f));
            pushed = true;
        }
    return pushed;
}

static bool REFEREE_isNearGoalLine(Vector3 point)
{
    constexpr float aroundAreaLine = 240;
    const float depth = std::fabs(point.z);
    return std::fabs(depth - match().pitch.penaltyAreaLine) < aroundAreaLine ||
           depth > match().pitch.goalAreaLine;
}

// Near the goal he stays behind the play, not ahead of it.
static Vector3 diagonalBehind(Vector3 watched)
{
    return diagonalAt(0.8f * watched.z);
}

// The ball comes at him: he gives way at right angles to his facing.
static Vector3 giveWay(Vector3 watched)
{
    constexpr float distance = 600, sameSide = 0.2f, standing = 0.5f;
    const Animation::VORNActor& actor = ACTOR_ofReferee();
    const Vector3 lastTarget = match().referee.movement.target;
    const float turn = MATCHMATH_wrapTurn(MATCHMATH_heading(watched, actor.getPosition()) -
                                          MATCHMATH_heading(watched, lastTarget));
    const bool toRight = (turn > 0 && turn < sameSide) || actor.getSpeed() < standing;
    if (!toRight && turn < 0 && turn > -sameSide)
        return lastTarget;
    const Vector3 target = PLANE_offset(watched, distance, actor.getFacing() + (toRight ? -0.25f : 0.25f));
    return REFEREE_isNearGoalLine(target) ? diagonalBehind(watched) : target;
}

static Vector3 keepDistance(Vector3 diagonal, Vector3 watched, float distance, bool drawingAway)
{
    const Vector3 position = REFEREE_getPosition();
    if (distance < kTooNearBall)
        return drawingAway ? match().referee.movement.target : giveWay(watched);
    if (distance > kTooFarFromBall)
        return diagonalAt(PLANE_offset(watched, kTooFarFromBall, MATCHMATH_heading(watched, position)).z);
    return MATCHMATH_planarDistance(diagonal, watched) < kTooNearBall ? position : diagonal;
}

static Vector3 REFEREE_diagonalTarget(Vector3 watched)
{
    constexpr float noticedMove = 4.472f; // smaller moves of the ball leave his target as it is
    const PitchModel& pitch = match().pitch;
    RefereeMovement& memory = match().referee.movement;
    Vector3 target = diagonalAt(1.25f * watched.z);
    if (!REFEREE_avoidPlayers(target))
    {
        const float before =
            std::exchange(memory.distance, MATCHMATH_planarDistance(REFEREE_getPosition(), watched));
        if (MATCHMATH_planarDistance(watched, memory.watched) < noticedMove)
            return memory.target;
        memory.watched = watched;
        target = keepDistance(target, watched, memory.distance, memory.distance > before);
    }
    target = {std::clamp(target.x, -pitch.halfWidth, pitch.halfWidth), 0,
              std::clamp(target.z, -pitch.penaltyAreaLine, pitch.penaltyAreaLine)};
    if (memory.distance < kTooNearBall && REFEREE_isNearGoalLine(target) && REFEREE_isNearGoalLine(watched))
        target = diagonalBehind(watched);
    return memory.target = target;
}

static void runTo(Vector3 target, float speed)
{
    Animation::VORNActor& actor = ACTOR_ofReferee();
    actor.setMaxSpeed(kRefereeTopSpeed);
    actor.setMoveTarget(target, true);
    actor.setSpeed(speed);
}

void REFEREE_update()
{
    constexpr float slowestJog = 2, fastestJog = 4, farBehind = 1440;
    const MatchState& state = match().state;
    if (state.flags & kMatchFrozen)
        return;
    Animation::VORNActor& actor = ACTOR_ofReferee();
    const Vector3 ball = match().ball.position, position = actor.getPosition();
    if (state.playState == PlayState::open && !match().referee.shootout)
        runTo(REFEREE_diagonalTarget(ball), kRefereeTopSpeed);
    const float speed = actor.getSpeed();
    const bool catchesUp =
        speed > slowestJog && speed < fastestJog && std::fabs(ball.z - position.z) > farBehind;
    actor.setTargetFacing(MATCHMATH_heading(position, catchesUp ? actor.getMoveTarget() : ball));
}

static constexpr Vector3 kBesideCentreSpot{-160, 0, 0};

static Vector3 placeAtKickOff()
{
    constexpr float offset = PitchModel::kCentreCircleRadius * 0.71428573f; // on the circle, at 45 degrees
    return {offset, 0, match().teams[match().state.restartTeam == 1].defendedEnd ? -offset : offset};
}

static Vector3 placeAtGoalKick()
{
    const PlayerRef taker = match().state.marker.taker;
    return taker ? diagonalAt(0.6f * match().pitch.goalLineZ[taker->team->defendedEnd]) : kBesideCentreSpot;
}

static Vector3 placeAtPenalty(Vector3 spot)
{
    constexpr Vector3 offset{384, 0, 144};
    return spot.z >= 0 ? spot + offset : spot - offset;
}

static Vector3 placeAtFreeKick(Vector3 spot)
{
    const PitchModel& pitch = match().pitch;
    const PlayerRef taker = match().state.marker.taker;
    if (SETPIECE_isActive())
        return spot / 2;
    constexpr float shortOffset = 288, longOffset = 576;
    const bool wide = std::fabs(spot.x) > pitch.halfLength - std::fabs(spot.z);
    if (!taker)
        return spot - Vector3{std::copysign(wide ? shortOffset : longOffset, spot.x), 0,
                              std::copysign(wide ? longOffset : shortOffset, spot.z)};
    if (FIELD_getDepth(taker->team->defendedEnd, spot.z) < pitch.penaltyAreaLine)
        return kBesideCentreSpot;
    return wide ? REFEREE_diagonalTarget(spot)
                : diagonalAt(match().tactics.reference.points[taker->team->index].z);
}

static std::optional<Vector3> placeInPlay(PlayState state)
{
    const Vector3 spot = match().ball.restartSpot;
    switch (state)
    {
    case PlayState::kickOff:
    case PlayState::afterGoal:
        return placeAtKickOff();
    case PlayState::throwIn:
    case PlayState::cornerKick:
        return REFEREE_diagonalTarget(spot);
    case PlayState::goalKick:
        return placeAtGoalKick();
    case PlayState::penaltyKick:
    case PlayState::shootoutKick:
        return placeAtPenalty(spot);
    case PlayState::freeKick:
        return placeAtFreeKick(spot);
    case PlayState::stoppage:
        return REFEREE_getPosition();
    case PlayState::open:
        return REFEREE_diagonalTarget(match().ball.position);
    default:
        return {};
    }
}

void REFEREE_setRestartTarget(PlayState state)
{
    if (state == PlayState::beforePeriod || state >= PlayState::anotherPeriod)
        runTo(match().pitch.sidePoints[0], kRefereeWalk);
    else if (const auto place = placeInPlay(state))
        runTo(*place, kRefereeTopSpeed);
}

void REFEREE_jumpToTarget()
{
    Animation::VORNActor& actor = ACTOR_ofReferee();
    OFFICIAL_jumpToTarget(actor, MATCHMATH_heading(actor.getMoveTarget(), match().ball.position));
}
