// Applies the user's height and zoom levels to the views of open play. Each change of height or lens comes
// with a shift of the target that keeps the play well placed in the picture.

#include "geom2d/measure.h"
#include "match/core/match.h"
#include "pres/camera/stages.h"

namespace
{

constexpr float kPerLevel = 0.2f; // share of the longest or widest lens, or of the lowest or highest camera

// The target is shifted towards the camera: along z in the end-to-end style, and else along x.
float& towardsCamera(Vector3& point)
{
    return g_camera.style == CameraStyle::endToEnd ? point.z : point.x;
}

// Returns how far the ball is into the camera's half of the pitch, from 0 to 1.
float ballNearness()
{
    Vector3 ball = match().ball.position, lines{match().pitch.halfWidth, 0, match().pitch.halfLength};
    return std::max(towardsCamera(ball) / towardsCamera(lines), 0.0f);
}

// The action style zooms out while the ball is loose, except near the camera.
float actionZoomLevels()
{
    constexpr float kChange = 0.07f, kWidest = -8;
    float& offset = g_camera.placement.actionZoom;
    offset = std::clamp(offset + (match().ball.possessor ? kChange : -kChange), kWidest, 0.0f);
    return offset * std::max(1 - ballNearness(), 0.0f);
}

// `raise` runs from -1 to 1.
void applyHeight(CameraView& view, float raise)
{
    const CameraStyle style = g_camera.style;
    view.position.y += view.position.y * raise / 7;
    if (style == CameraStyle::broadcast)
        return;
    if (raise > 0)
        towardsCamera(view.target) += 200 * raise;
    else if (style != CameraStyle::action)
        towardsCamera(view.target) += 350 * raise * ballNearness();
}

// Lowers the target so far that the ground below the point is in the picture, or only by a share of that,
// from 0 to 1. With a long lens, a camera that followed a high ball would show nothing but the stands.
void keepGroundInPicture(CameraView& view, Vector3 point, float share)
{
    constexpr float kPictureHeight = 0.75f; // of its width
    constexpr float kLowest = 0.5f;         // place of that ground: half-way down from the picture's middle
    const auto distanceOf = [&](Vector3 there) { return MATCHMATH_planarDistance(view.position, there); };
    const SineCosine lens = MATH_sincos(view.fieldOfView / 2 * kTurnsPerRadian);
    const float belowMiddle = MATH_atan2(kLowest * kPictureHeight * lens.sine, lens.cosine);
    const float groundBelowHorizon = MATH_atan2(view.position.y, distanceOf(point));
    const SineCosine pitch = MATH_sincos(belowMiddle - groundBelowHorizon);
    const float highest = view.position.y + distanceOf(view.target) * pitch.sine / pitch.cosine;
    if (view.target.y > highest)
        view.target.y = std::lerp(view.target.y, highest, share);
}

// `widen` is -1 for the longest lens and 1 or more for the widest.
void applyZoom(CameraView& view, float widen)
{
    const CameraStyle style = g_camera.style;
    view.fieldOfView += view.fieldOfView * widen / 4;
    if (widen > 0)
    {
        if (style == CameraStyle::broadcast)
            view.target.y += 120 * widen;
        else
            towardsCamera(view.target) -= 325 * widen;
        return;
    }
    view.target -= (g_camera.target.point - view.target) * widen;
    if (style == CameraStyle::broadcast)
        view.target.y -= 115 * widen;
    else if (style != CameraStyle::action)
        towardsCamera(view.target) += 600 * widen * ballNearness();
    // The action style's zoom drifts between the levels. Where it passes the neutral one, the limit fades in,
    // or else the picture would jump.
    keepGroundInPicture(view, g_camera.target.point, std::min(-widen / kPerLevel, 1.0f));
}

} // namespace

void CAMERA_applyStyleLevels(CameraView& view)
{
    const CameraShot shot = g_camera.shot;
    const CameraStyle style = g_camera.style;
    const bool throwIn = shot == CameraShot::throwInFar && style != CameraStyle::endToEnd;
    if (shot != CameraShot::openPlay && shot != CameraShot::walk && !throwIn)
        return;
    const float height = float(g_camera.heightLevels[std::size_t(style)] - kNeutralStyleLevel);
    float zoom = float(g_camera.zoomLevels[std::size_t(style)] - kNeutralStyleLevel);
    if (style == CameraStyle::action)
        zoom += actionZoomLevels();
    if (height != 0)
        applyHeight(view, height * kPerLevel);
    if (zoom != 0 && !throwIn)
        applyZoom(view, -zoom * kPerLevel);
}
