#include "lab/camera/projection.h"

namespace Lab
{

std::optional<Point> project(const CameraView& view, Vector3 point)
{
    const Vector3 forward = VEC3_normalize(view.target - view.position), to = point - view.position;
    const Vector3 right = VEC3_normalize(VEC3_cross(forward, {0, 1, 0})), up = VEC3_cross(right, forward);
    const float depth = VEC3_dot(to, forward), halfWidth = depth * std::tan(view.fieldOfView / 2);
    if (depth < view.near)
        return {};
    return Point{VEC3_dot(to, right) / halfWidth, VEC3_dot(to, up) / (0.75f * halfWidth)};
}

bool isInPicture(const CameraView& view, Vector3 point)
{
    const std::optional<Point> at = project(view, point);
    return at && std::fabs(at->x) <= 1 && std::fabs(at->y) <= 1;
}

} // namespace Lab
