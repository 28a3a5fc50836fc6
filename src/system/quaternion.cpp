#include "system/quaternion.h"

#include "system/angle.h"

Quaternion QUAT_normalize(Quaternion q)
{
    const float scale = 1 / std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);
    return {q.x * scale, q.y * scale, q.z * scale, q.w * scale};
}

Quaternion QUAT_rotation(Vector3 axis, float turns)
{
    const auto [sine, cosine] = MATH_sincos(turns * 0.5f);
    return {axis.x * sine, axis.y * sine, axis.z * sine, cosine};
}

Quaternion QUAT_blend(Quaternion a, Quaternion b, float fraction)
{
    // q and -q are the same rotation. Choosing the one nearer to a gives the shorter way.
    const float side = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w > 0 ? 1.0f : -1.0f;
    return QUAT_normalize({a.x + fraction * (side * b.x - a.x), a.y + fraction * (side * b.y - a.y),
                           a.z + fraction * (side * b.z - a.z), a.w + fraction * (side * b.w - a.w)});
}
