/*
 * Judges by heading alone whether a point falls inside the picture: the camera gives four corner
 * directions, and one of them sets how far a point's heading may deviate.
 */
#include "ai/view.h"

#include "geom2d/measure.h"

std::array<Vector3, 4> AI_cameraViewCorners(const MatchCamera& camera)
{
    constexpr float depth = 10;
    const Vector3 look = camera.target - camera.eye;
    const SineCosine half = MATH_sincos(camera.fieldOfView * kTurnsPerRadian / 2);
    // The quarter turns in yaw and tilt make turned(0, 0) come out along the look direction, with
    // length `depth`.
    const SineCosine yaw = MATH_sincos(MATH_atan2(look.z, look.x) + 0.25f);
    const SineCosine tilt = MATH_sincos(-MATH_atan2(MATCHMATH_planarLength(look), look.y) - 0.25f);
    const auto turned = [&](float x, float y) -> Vector3
    {
        const float z = tilt.cosine * depth + tilt.sine * y;
        return {yaw.cosine * x - yaw.sine * z, tilt.cosine * y - tilt.sine * depth,
                yaw.cosine * z + yaw.sine * x};
    };
    // A field of view of a quarter turn gives x = 10 and y = 7.5. `depth` scales all corners
    // alike, so it cannot change a heading.
    const float x = depth * half.sine / half.cosine, y = 0.75f * x;
    return {turned(x, -y), turned(-x, -y), turned(-x, y), turned(x, y)};
}

bool AI_withinViewAngle(Vector3 corner, Vector3 point, const MatchCamera& camera)
{
    const float middle = MATCHMATH_heading(camera.eye, camera.target);
    return MATCHMATH_absWrapTurn(MATCHMATH_heading(camera.eye, point) - middle) <
           MATCHMATH_absWrapTurn(MATCHMATH_heading({}, corner) - middle);
}

bool AI_inCameraView(Vector3 point)
{
    const std::optional<MatchCamera> camera = MATCH_hooks.camera.view();
    return !camera || AI_withinViewAngle(AI_cameraViewCorners(*camera)[0], point, *camera);
}
