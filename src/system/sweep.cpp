#include "system/sweep.h"

#include "system/power.h"

// The first time on the way at which a t^2 + b t + c falls to 0; 2 when it never does.
static float firstTime(float a, float b, float c)
{
    const QuadraticRoots roots = MATH_solvequadratic(a, b, c);
    return roots.count > 0 && roots.root[0] >= 0 ? roots.root[0] : 2;
}

std::optional<SweepHit> GEOM_sweeptest(Vector3 from, Vector3 to, float radius, const Capsule& capsule)
{
    const Vector3 way = to - from;
    const Vector3 axis = capsule.ends[1] - capsule.ends[0];
    const float axisSquare = VEC3_dot(axis, axis);
    const float reach = radius + capsule.radius;

    const auto along = [&](Vector3 point)
    { return axisSquare > 0 ? VEC3_dot(point - capsule.ends[0], axis) / axisSquare : 0; };
    const auto fromAxis = [&](Vector3 point)
    { return point - (capsule.ends[0] + axis * std::clamp(along(point), 0.0f, 1.0f)); };

    float time = 0;
    if (const Vector3 start = fromAxis(from); VEC3_dot(start, start) > reach * reach)
    {
        // The side, as if it had no ends; then the round ends.
        const Vector3 offset = from - capsule.ends[0];
        const Vector3 wayAcross = way * axisSquare - axis * VEC3_dot(way, axis);
        const Vector3 offsetAcross = offset * axisSquare - axis * VEC3_dot(offset, axis);
        time = firstTime(VEC3_dot(wayAcross, wayAcross), 2 * VEC3_dot(wayAcross, offsetAcross),
                         VEC3_dot(offsetAcross, offsetAcross) - reach * reach * axisSquare * axisSquare);
        if (const float place = along(from + way * time); place < 0 || place > 1)
            time = 2;
        for (const Vector3& end : capsule.ends)
        {
            const Vector3 apart = from - end;
            time = std::min(time, firstTime(VEC3_dot(way, way), 2 * VEC3_dot(way, apart),
                                            VEC3_dot(apart, apart) - reach * reach));
        }
        if (time > 1)
            return {};
    }
    const Vector3 centre = from + way * time;
    const Vector3 normal = fromAxis(centre);
    return SweepHit{time, centre, VEC3_normalize(normal == Vector3{} ? -way : normal)};
}
