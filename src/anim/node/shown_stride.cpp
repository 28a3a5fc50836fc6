#include "anim/node/shown_stride.h"

#include "geom2d/measure.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Animation
{
namespace
{

struct CurvePoint
{
    float at, value;
};

template<std::size_t kCount>
float valueAt(const std::array<CurvePoint, kCount>& curve, float at)
{
    std::size_t next = 1;
    while (next + 1 < kCount && at > curve[next].at)
        next++;
    const CurvePoint from = curve[next - 1], to = curve[next];
    return std::lerp(from.value, to.value, std::clamp((at - from.at) / (to.at - from.at), 0.0f, 1.0f));
}

// Returns where the hips point in a run. They turn from the facing towards the direction, the faster the run
// the farther, but not towards a direction behind the back.
float headingOfHips(float facing, float direction, float speed)
{
    // "follow" in content/motion/gaits.txt, by units per frame.
    constexpr std::array<CurvePoint, 6> kShareOfWay = {
        {{0, 0}, {1.05f, 0.12f}, {2.3f, 0.35f}, {4.2f, 0.72f}, {7.4f, 0.88f}, {11, 0.92f}}};
    constexpr std::array<CurvePoint, 4> kMostTurn = {{{0, 0}, {0.25f, 0.25f}, {0.375f, 0.22f}, {0.5f, 0}}};
    const float way = MATCHMATH_wrapTurn(direction - facing);
    return facing + std::copysign(valueAt(kMostTurn, std::fabs(way)) * valueAt(kShareOfWay, speed), way);
}

// Returns the largest share from 0 to 1 that fits, to 1/32, where every smaller one fits too.
template<class Fits>
float largestShare(Fits fits)
{
    float share = 0;
    for (float step = 0.5f; step > 1 / 64.0f; step /= 2)
        if (fits(share + step))
            share += step;
    return share;
}

} // namespace

// The feet slide when the shown direction is not the root's. So the facing gives way first.
void ShownStride::follow(float facing, float direction, float speed, float frames)
{
    constexpr float kHipsRate = 12 / 360.0f; // in a frame
    constexpr float kMostLag = 0.25f;
    const float directionBefore = m_facing + m_wayOfLegs,
                hipsBefore = headingOfHips(m_facing, directionBefore, speed);
    const float facingLeft = MATCHMATH_wrapTurn(facing - m_facing),
                directionLeft = MATCHMATH_wrapTurn(direction - directionBefore);
    const auto canTurn = [&](float facingShare, float directionShare)
    {
        const float hips = headingOfHips(m_facing + facingShare * facingLeft,
                                         directionBefore + directionShare * directionLeft, speed);
        return MATCHMATH_absWrapTurn(hips - hipsBefore) <= frames * kHipsRate;
    };
    float facingShare = 1, directionShare = 1;
    if (!canTurn(1, 1))
    {
        facingShare = largestShare([&](float share) { return canTurn(share, 1); });
        if (facingShare == 0 && !canTurn(0, 1))
            directionShare = largestShare([&](float share) { return canTurn(0, share); });
    }

    m_facing += facingShare * facingLeft;
    // Beyond a quarter turn he could end his run the wrong way round.
    if (const float lag = MATCHMATH_wrapTurn(facing - m_facing); std::fabs(lag) > kMostLag)
        m_facing = facing - std::copysign(kMostLag, lag);
    m_wayOfLegs = MATCHMATH_wrapTurn(directionBefore + directionShare * directionLeft - m_facing);
    m_facing = MATCHMATH_wrapTurn(m_facing);
}

} // namespace Animation
