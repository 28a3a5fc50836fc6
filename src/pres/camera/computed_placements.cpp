// The placement modes that compute their view and need no library entry. Most serve the replays, which are
// always shown at the -z end.

#include "geom2d/geometry.h"
#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "pres/camera/sources.h"
#include "pres/camera/stages.h"

namespace
{

constexpr float kTurnsPerAngleUnit = 1.0f / 65536;

CameraView lookFrom(Vector3 position, Vector3 target, float degrees)
{
    CameraView view{position, target, CAMERA_degrees(degrees), 0, kDefaultNear, kDefaultFar};
    CAMERA_computeAngles(view);
    return view;
}

CameraView userOrbitView(Vector3 point)
{
    constexpr float kDistance = 800, kLowest = 40, kHighest = 7200, kBeyondLines = 32;
    constexpr float kSteepest = 0.5f - 1.58f * kTurnsPerRadian; // just short of straight down
    const auto turns = [](CameraParam param) { return float(g_camera.param(param)) * kTurnsPerAngleUnit; };
    point.y = std::clamp(point.y, kLowest, kHighest);
    const float heading = turns(CameraParam::userAngle);
    const float elevation = std::min(turns(CameraParam::userHeight), kSteepest);
    // The user's angle is the direction of the view, so the eye lies the opposite way.
    const Vector3 eye = point + MATCHMATH_fromHeading(heading, -kDistance * MATH_cos(elevation),
                                                      kDistance * MATH_sin(elevation));
    return lookFrom(AI_clampToPitch(eye, -kBeyondLines), point, turns(CameraParam::userZoom) * 360);
}

// Stands behind the thrower and swings round him as he aims along the line. The library entry gives the eye's
// place from him: how far behind, how high, and how far ahead along the line. Written for the near touch
// line; `side` is -1 to mirror it to the far one.
std::optional<CameraView> throwInView(Vector3 point, float side)
{
    constexpr int kApproachUpdates = 80, kThrowInKValue = -120;
    constexpr float kLead = 0.2f * kTurnsPerRadian, kWidening = 16, kForwardSwing = 0.6f;
    constexpr float kTargetHeight = 88, kApproachRise = 8, kApproach = 24, kFallingBack = 1.6f;
    const MarkerCursor& marker = match().state.marker;
    if (!marker.taker || (marker.phase != MarkerPhase::humanDrives && g_camera.subject.smoothedAim))
        return {};
    Vector3 taker = PLAYER_getPosition(*marker.taker);
    taker.x *= side;
    point.x *= side;
    const float back = marker.taker->team->defendedEnd == 1 ? 1 : -1; // the z of his own goal's direction
    const Vector3 target = taker + AI_rotateXZ(point - taker, kLead * back);

    const float forward = (taker.z - target.z) * back;
    const float reach = MATCHMATH_planarLength({marker.point.x * side - taker.x, 0, forward});
    const float along = reach > 0 ? forward / reach : 0;
    const SineCosine swing = MATH_sincos(along / 4 * (along > 0 ? kForwardSwing : 1));
    const CameraView entry = PRES_evaluateEntry(g_camera.placement.entryA, taker);
    const Vector3 offset = entry.position - taker;
    const float distance = offset.x + std::max(along, 0.0f) * kWidening;

    int& updates = g_camera.placement.throwInUpdates;
    const float left = 1 - float(updates) / kApproachUpdates;
    updates = std::min(updates + 1, kApproachUpdates);
    // The eye stands a little ahead of the thrower for a view across the pitch. For a view along the line it
    // falls back behind him, or else he would be out of the picture.
    const float ahead = offset.z * (1 - kFallingBack * std::max(along, 0.0f));
    const Vector3 eye{taker.x + distance * swing.cosine + kApproach * left, offset.y - kApproachRise * left,
                      taker.z + (distance * swing.sine - ahead) * back + kApproach * left};
    g_camera.kValue = kThrowInKValue;
    CameraView view = lookFrom({eye.x * side, eye.y, eye.z}, {target.x * side, kTargetHeight, target.z}, 0);
    view.fieldOfView = entry.fieldOfView;
    return view;
}

CameraView demoOrbitView()
{
    constexpr float kTurnsPerUpdate = 1.0f / 6000;
    float& angle = g_camera.placement.orbitAngle;
    angle = MATCHMATH_wrapTurn(angle + kTurnsPerUpdate);
    const float sweep = (MATH_sin(angle) + 1) / 2;
    return lookFrom({1600, 500, -2000}, {3100 * sweep - 2100, 400, 1200 * sweep + 1100},
                    0.7f * kTurnsPerRadian * 360);
}

CameraView orbitView(Vector3 chest)
{
    constexpr float kRadius = 496, kHeight = 128, kTurnsPerUpdate = 182 * kTurnsPerAngleUnit;
    float& angle = g_camera.placement.orbitAngle;
    const SineCosine round = MATH_sincos(angle);
    angle = MATCHMATH_wrapTurn(angle + kTurnsPerUpdate);
    return lookFrom({chest.x + kRadius * round.cosine, kHeight, chest.z + kRadius * round.sine}, chest, 21);
}

} // namespace

CameraView CAMERA_viewOnTrack(Animation::SceneTrack& track, float time)
{
    const auto at = [&](int channel) { return track.evaluate(channel, time); };
    CameraView view{{at(0), at(1), at(2)}, {at(3), at(4), at(5)}, at(6), at(7), kDefaultNear, kDefaultFar};
    CAMERA_computeAngles(view);
    return view;
}

std::optional<CameraView> CAMERA_computePlacement(PlacementMode mode)
{
    constexpr float kChestHeight = 48, kBehindGoal = 240, kClose = 272, kBesidePitch = 224;
    const PitchModel& pitch = match().pitch;
    const Vector3 point = g_camera.target.point, chest = point + Vector3{0, kChestHeight, 0};
    const float goalLine = -pitch.halfLength;
    const float away = point.x > 0 ? -1 : 1, side = g_camera.placement.nearSide ? 1 : -1;
    const auto keeperSign = [] { return CAMERA_directorFocus().followsKeeper ? -1.0f : 1.0f; };
    switch (mode)
    {
    case PlacementMode::blank:
        return CameraView{.fieldOfView = CAMERA_degrees(22.5f), .near = kDefaultNear, .far = kDefaultFar};
    case PlacementMode::overhead:
        return lookFrom({point.x, pitch.width / 3, point.z}, point, 22.5f);
    case PlacementMode::userOrbit:
        return userOrbitView(point);
    case PlacementMode::sceneTrack:
        return CAMERA_sceneView();
    case PlacementMode::highBehindGoal:
        return lookFrom({0, 288, goalLine - 720}, point, 16);
    case PlacementMode::besideGoal:
        return lookFrom({528 * away, 240, goalLine - 384}, point, 17);
    case PlacementMode::facingGoal:
        return lookFrom({0, 128, goalLine + 1120}, {0, 80, goalLine}, 30);
    case PlacementMode::insideNet:
        return lookFrom({112 * away, 32, goalLine - 104}, {point.x, point.y * 1.01f, point.z}, 30);
    case PlacementMode::abovePenaltySpot:
        return lookFrom(pitch.penaltySpots[0] + Vector3{0, 1440, 0}, pitch.penaltySpots[0], 40);
    case PlacementMode::closeFromSide:
        return lookFrom({point.x + kClose * side, 64, point.z}, chest, 23);
    case PlacementMode::closeFromEnd:
        return lookFrom({point.x, 32, point.z + kClose * keeperSign()}, chest, 23);
    case PlacementMode::closeFromCorner:
        return lookFrom({point.x + 208 * side, 32, point.z - 208}, chest, 23);
    case PlacementMode::overShoulder:
    {
        const Vector3 goal{0, chest.y, goalLine - kBehindGoal};
        return lookFrom(chest + VEC3_scaletolength(chest - goal, kClose), goal, 23);
    }
    case PlacementMode::touchLineLow:
        return lookFrom({(pitch.halfWidth + kBesidePitch) * side, 320, -320}, point, 15);
    case PlacementMode::touchLineHigh:
        return lookFrom({(pitch.halfWidth + kBesidePitch) * side, 800, -320}, point, 6);
    case PlacementMode::closeFromGoal:
    {
        const Vector3 toGoal =
            VEC3_normalize({-point.x, 0, (goalLine - kBehindGoal) * keeperSign() - point.z});
        return lookFrom({point.x + 96 * toGoal.x, 32, point.z + 112 * toGoal.z}, point, 14);
    }
    case PlacementMode::orbit:
        return orbitView(chest);
    case PlacementMode::throwIn:
        return throwInView(point, 1);
    case PlacementMode::throwInEitherSide:
        return throwInView(point, point.x < 0 ? -1 : 1);
    case PlacementMode::demoOrbit:
        return demoOrbitView();
    default:
        return {};
    }
}
