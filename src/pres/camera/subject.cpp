// The camera's first two stages: the point of interest, and the point that is framed.

#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "pres/camera/sources.h"
#include "pres/camera/stages.h"

namespace
{

// Returns the corner of a rectangle around the centre spot that lies in the same quarter as the point.
Vector3 cornerTowards(Vector3 point, float halfWidth, float halfLength)
{
    return {point.x > 0 ? halfWidth : -halfWidth, 0, point.z > 0 ? halfLength : -halfLength};
}

// Returns the quarter of the pitch that a fixed subject names. These subjects are in the order far and near
// at the positive end, then at the negative end.
Vector3 quarterOf(SubjectMode mode, SubjectMode first)
{
    const int number = int(mode) - int(first);
    return {number % 2 ? 1.0f : -1.0f, 0, number < 2 ? 1.0f : -1.0f};
}

Vector3 atBallHeight(const MatchPlayer& player)
{
    const Vector3 at = PLAYER_getPosition(player);
    return {at.x, match().ball.position.y, at.z};
}

// Returns a point between the taker and his aim, nearer to the taker when he aims backwards.
Vector3 followAimPoint()
{
    constexpr float kSmoothing = 0.08f, kBackAcross = 0.25f, kBackBehind = 0.1f, kBackAhead = 0.35f;
    SubjectStage& subject = g_camera.subject;
    const MarkerCursor& marker = match().state.marker;
    if (!marker.taker)
        return subject.point;
    Vector3 taker = PLAYER_getPosition(*marker.taker);
    if (marker.phase != MarkerPhase::humanDrives)
        return subject.smoothedAim ? subject.point : taker;

    const float side = taker.x < 0 ? -1 : 1;
    const Vector3 aim{marker.point.x * side, 0, marker.point.z};
    taker.x *= side;
    subject.smoothedAim = subject.smoothedAim.value_or(aim) * (1 - kSmoothing) + aim * kSmoothing;
    const float along = aim.z - taker.z;
    const bool behind = (along > 0) == (marker.taker->team->defendedEnd == 1);
    return {(subject.smoothedAim->x - kBackAcross * (aim.x - taker.x)) * side, 0,
            subject.smoothedAim->z - along * (behind ? kBackBehind : kBackAhead)};
}

Vector3 followHolderOrBall()
{
    constexpr float kReach = 320;
    const BallState& ball = match().ball;
    if (std::exchange(g_camera.subject.lastHolder, ball.possessor) != ball.possessor)
        CAMERA_slowDownChase();
    if (ball.possessor && !match().state.receptionStarting &&
        MATCHMATH_planarDistance(PLAYER_getPosition(*ball.possessor), ball.position) < kReach)
        return atBallHeight(*ball.possessor);
    return ball.position;
}

// Returns the middle between taker and ball while they are close, and the ball once it is away.
Vector3 blendTakerAndBall()
{
    constexpr float kCloseSquared = 240 * 240, kAwaySquared = 400 * 400;
    const Vector3 ball = match().ball.position;
    const PlayerRef taker = match().state.marker.taker;
    if (!taker)
        return ball;
    const Vector3 apart = atBallHeight(*taker) - ball;
    const float away = (VEC3_dot(apart, apart) - kCloseSquared) / (kAwaySquared - kCloseSquared);
    return ball + apart * (0.5f * (1 - std::clamp(away, 0.0f, 1.0f)));
}

// The modes that follow the ball or a player near it.
Vector3 followPlay(SubjectMode mode)
{
    if (g_camera.param(CameraParam::replayPlaying))
        return CAMERA_replayedBall().value_or(ReplayedBall{}).position;
    const BallState& ball = match().ball;
    const PlayerRef holder = ball.possessor ? ball.possessor : ball.previousPossessor;
    const PlayerRef taker = match().state.marker.taker;
    switch (mode)
    {
    case SubjectMode::holderAtBallHeight:
        return holder ? atBallHeight(*holder) : Vector3{};
    case SubjectMode::holder:
        return holder ? PLAYER_getPosition(*holder) : Vector3{};
    case SubjectMode::holderOrBall:
        return followHolderOrBall();
    case SubjectMode::restartTaker:
        return taker ? atBallHeight(*taker) : ball.position;
    case SubjectMode::takerAndBall:
        if (!g_camera.param(CameraParam::holdSubject))
            g_camera.subject.heldPoint = blendTakerAndBall();
        return g_camera.subject.heldPoint;
    default:
        return ball.position;
    }
}

Vector3 findSubject(SubjectMode mode)
{
    using enum SubjectMode;
    const PitchModel& pitch = match().pitch;
    const BallState& state = match().ball;
    const auto goalAreaCorner = [&](Vector3 towards)
    { return cornerTowards(towards, PitchModel::kGoalAreaHalfWidth, pitch.goalAreaLine); };
    switch (mode)
    {
    case none:
    case centreSpot:
        return {};
    case positivePenaltySpot:
        return pitch.penaltySpots[1];
    case negativePenaltySpot:
        return pitch.penaltySpots[0];
    case positiveGoalAreaFar:
    case positiveGoalAreaNear:
    case negativeGoalAreaFar:
    case negativeGoalAreaNear:
        return goalAreaCorner(quarterOf(mode, positiveGoalAreaFar));
    case positiveCornerFar:
    case positiveCornerNear:
    case negativeCornerFar:
    case negativeCornerNear:
        return cornerTowards(quarterOf(mode, positiveCornerFar), pitch.halfWidth, pitch.halfLength);
    case penaltySpotAtBall:
        return pitch.penaltySpots[state.position.z > 0];
    case goalAreaAtRestart:
        return goalAreaCorner(state.restartSpot);
    case cornerAtBall:
        return cornerTowards(state.position, pitch.halfWidth, pitch.halfLength);
    case aimPoint:
        return followAimPoint();
    case director:
        return CAMERA_directorFocus().point;
    case chosenPlayer:
    {
        const PlayerRef player = g_camera.playerParam(CameraParam::followedPlayer);
        return player ? PLAYER_getPosition(*player) : state.position;
    }
    default:
        return followPlay(mode);
    }
}

Vector3 clampBeyondLines(Vector3 point, float margin)
{
    return AI_clampToPitch(point, -margin);
}

Vector3 latchWhenOut(Vector3 subject, float margin)
{
    TargetStage& target = g_camera.target;
    const auto isOut = [&](Vector3 point) { return clampBeyondLines(point, margin) != point; };
    if (target.latched)
        return *target.latched;
    if (target.graceUpdates > 0)
        target.graceUpdates--;
    else if (isOut(subject) && isOut(match().ball.position))
        target.latched = clampBeyondLines(subject, margin);
    return target.latched.value_or(subject);
}

Vector3 followInBox(Vector3 subject)
{
    constexpr float kDefaultHalfSize = 48, kSmoothing = 0.2f;
    TargetStage& target = g_camera.target;
    const float halfSize = target.boxOverride.value_or(
        target.margin ? MATCHMATH_feetToUnits(float(target.margin)) : kDefaultHalfSize);
    const Vector3 point = latchWhenOut(subject, halfSize);
    for (const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z})
        target.boxCentre.*axis =
            std::min(std::max(target.boxCentre.*axis, point.*axis - halfSize), point.*axis + halfSize);
    target.smoothedCentre = target.changed
                                ? target.boxCentre
                                : target.smoothedCentre * (1 - kSmoothing) + target.boxCentre * kSmoothing;
    return target.smoothedCentre;
}

} // namespace

void CAMERA_setSubject(const SubjectChoice& choice)
{
    g_camera.subject.select(choice);
    g_camera.param(CameraParam::holdSubject) = 0;
    if (choice.mode == SubjectMode::aimPoint)
        g_camera.subject.smoothedAim.reset();
}

void CAMERA_setTarget(const TargetChoice& choice)
{
    constexpr int kGraceUpdates = 100;
    g_camera.target.select(choice);
    if (choice.mode == CameraTargetMode::latched || choice.mode == CameraTargetMode::lazyBox)
    {
        g_camera.target.latched.reset();
        g_camera.target.graceUpdates = kGraceUpdates;
    }
}

void CAMERA_updateSubject()
{
    g_camera.subject.point = findSubject(g_camera.subject.mode);
    g_camera.subject.changed = false;
}

void CAMERA_updateTarget()
{
    TargetStage& target = g_camera.target;
    target.point = g_camera.subject.point;
    if (target.mode == CameraTargetMode::clamped)
        target.point = clampBeyondLines(target.point, float(target.margin));
    else if (target.mode == CameraTargetMode::latched)
        target.point = latchWhenOut(target.point, float(target.margin));
    else if (target.mode == CameraTargetMode::lazyBox)
        target.point = followInBox(target.point);
    target.changed = false;
}
