// A smooth line through points in time: cubic pieces whose slope at a point is that from its neighbour before
// to its neighbour behind. It passes through every point and never stops there.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

namespace Motion
{

struct CurvePoint
{
    float time, value;
};

constexpr float cubic(float a, float slopeA, float b, float slopeB, float length, float part)
{
    const float p2 = part * part, p3 = p2 * part;
    return (2 * p3 - 3 * p2 + 1) * a + (p3 - 2 * p2 + part) * slopeA * length + (3 * p2 - 2 * p3) * b +
           (p3 - p2) * slopeB * length;
}

// From 0 to 1, slowly at both ends.
constexpr float eased(float part)
{
    part = std::clamp(part, 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

// A stretch of a motion, in frames.
struct Span
{
    float first = 0, last = 0;

    bool contains(float frame) const { return first <= frame && frame <= last; }
    // 1 inside, easing to 0 over so many frames before and after.
    float weight(float frame, float easing) const
    {
        return eased(1 - std::max({first - frame, frame - last, 0.0f}) / easing);
    }
};

// The slopes at both ends are the caller's.
inline float curveAt(std::span<const CurvePoint> points, float time, float slopeIn, float slopeOut)
{
    const std::size_t last = points.size() - 1;
    std::size_t i = 0;
    while (i + 1 < last && time >= points[i + 1].time)
        ++i;
    const auto slope = [&](std::size_t at)
    {
        if (at == 0)
            return slopeIn;
        if (at == last)
            return slopeOut;
        return (points[at + 1].value - points[at - 1].value) / (points[at + 1].time - points[at - 1].time);
    };
    const CurvePoint a = points[i], b = points[i + 1];
    const float length = b.time - a.time;
    return cubic(a.value, slope(i), b.value, slope(i + 1), length,
                 std::clamp((time - a.time) / length, 0.0f, 1.0f));
}

// At the ends it goes straight towards the neighbour.
inline float curveAt(std::span<const CurvePoint> points, float time)
{
    const auto slope = [](CurvePoint a, CurvePoint b) { return (b.value - a.value) / (b.time - a.time); };
    return curveAt(points, time, slope(points[0], points[1]),
                   slope(points[points.size() - 2], points.back()));
}

// Nowhere less than the values, but without their jumps.
inline std::vector<float> softened(std::span<const float> values, int frames)
{
    const int last = int(values.size()) - 1;
    const auto most = [&](int at)
    {
        float value = 0;
        for (int i = at - frames; i <= at + frames; ++i)
            value = std::max(value, values[std::clamp(i, 0, last)]);
        return value;
    };
    std::vector<float> soft;
    for (int i = 0; i <= last; ++i)
    {
        float sum = 0;
        for (int j = i - frames; j <= i + frames; ++j)
            sum += most(j);
        soft.push_back(sum / float(2 * frames + 1));
    }
    return soft;
}

} // namespace Motion
