#include "system/sweep.h"

#include "system/power.h"

// Returns the time (0..1) at which a point that starts at `offset` and moves by `way` comes within `reach` of
// the origin; 2 if it never does.
static float firstTime(Vector3 offset, Vector3 way, float reach)
{
    const float room = VEC3_dot(offset, offset) - reach * reach;
    if (room <= 0)
        return 0;
    const QuadraticRoots roots = MATH_solvequadratic(VEC3_dot(way, way), 2 * VEC3_dot(way, offset), room);
    return roots.count > 0 && roots.root[0] >= 0 ? roots.root[0] : 2;
}

std::optional<SweepHit> GEOM_sweeptest(Vector3 from, Vector3 to, float radius, const Capsule& capsule)
{
    const Vector3 way = to - from, offset = from - capsule.ends[0];
    const Vector3 axis = capsule.ends[1] - capsule.ends[0];
    const float axisSquare = VEC3_dot(axis, axis), reach = radius + capsule.radius;
    // Returns a vector's component along the capsule's axis, where 1 is the axis's full length.
    const auto along = [&](Vector3 v) { return axisSquare > 0 ? VEC3_dot(v, axis) / axisSquare : 0; };

    // First the hit with an infinitely long cylinder. It counts only if it lies between the capsule's ends.
    float time = firstTime(offset - axis * along(offset), way - axis * along(way), reach);
    if (const float place = along(offset + way * time); place < 0 || place > 1)
        time = 2;
    for (const Vector3& end : capsule.ends)
        time = std::min(time, firstTime(from - end, way, reach));
    if (time > 1)
        return {};

    const Vector3 apart = offset + way * time;
    const Vector3 normal = apart - axis * std::clamp(along(apart), 0.0f, 1.0f);
    return SweepHit{time, from + way * time, VEC3_normalize(normal == Vector3{} ? -way : normal)};
}
