#include "render/people/shoulders.h"

#include <numbers>

namespace
{

constexpr int kChest = 3;

struct Shoulder
{
    int collar, arm;
    // The rotation that lifts the arm to shoulder height, diagonally forward; bones have x behind them and z
    // to their left. No arm gets further than half a turn from there, which tells the two ways round to the
    // same place apart.
    Quaternion lifted;
};
constexpr float kHalf = 0.5f, kCosine = std::numbers::sqrt2_v<float> / 2;
constexpr Shoulder kShoulders[] = {{6, 7, {-kHalf, 0, -kHalf, kCosine}},
                                   {12, 13, {kHalf, 0, -kHalf, kCosine}}};

constexpr float dot(Quaternion a, Quaternion b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

} // namespace

void RMPLAYER_halveShoulders(std::span<const QVGLAnim::BonePose> pose, std::span<Matrix44> world)
{
    for (const auto& [collar, arm, lifted] : kShoulders)
    {
        const Quaternion whole = pose[collar].rotation * pose[arm].rotation;
        const float sign = dot(whole, lifted) < 0 ? -1.0f : 1.0f;
        const Quaternion half =
            QUAT_normalize({sign * whole.x, sign * whole.y, sign * whole.z, 1 + sign * whole.w});
        Matrix44& matrix = world[collar];
        matrix = MAT4_multiply(QUAT_tomatrix(half), world[kChest]);
        // Moves the bone so that the shoulder joint stays where it is.
        const Vector3 way =
            MAT4_transformpoint({}, world[arm]) - MAT4_transformpoint(pose[arm].translation, matrix);
        matrix[3][0] += way.x;
        matrix[3][1] += way.y;
        matrix[3][2] += way.z;
    }
}
