/*
 * Computes a rolling ball and a striped field in perspective, point by point, as paints. Each
 * colour depends only on the point and the numbers given, so a film moves the view by changing the
 * roll, turn or distance travelled. The ball lifts a point onto a sphere, turns it back to the
 * ball's own axes and finds its panel there; the turf turns the depth below the horizon into a
 * distance on the ground.
 */
#include "forge/paint/views.h"

#include "forge/paint/noise.h"
#include "system/vector.h"

#include <numbers>

namespace Forge
{
namespace
{

// The 32 panels of a ball as planes: a direction, and the distance from the centre.
struct Panel
{
    Vector3 normal;
    float distance;
    bool isDark; // one of the twelve with five corners
};

std::vector<Panel> makePanels()
{
    const float golden = float(std::numbers::phi);
    std::vector<Panel> panels;
    const auto add = [&](Vector3 direction, float distance, bool isDark) {
        panels.push_back({VEC3_normalize(direction), distance, isDark});
    };
    // The four pairs of signs give 3 dark panels each, 12 in all, and 3 + 2 light ones each, 20 in
    // all.
    for (const float a : {-1.0f, 1.0f})
        for (const float b : {-1.0f, 1.0f})
        {
            constexpr float kFive = 2.327f, kSix = 2.267f; // distances for edges of length 1
            for (const Vector3 corner : {Vector3{0, a, b * golden}, {a, b * golden, 0}, {b * golden, 0, a}})
                add(corner, kFive, true);
            for (const Vector3 face : {Vector3{a / golden, 0, b * golden},
                                       {b * golden, a / golden, 0},
                                       {0, b * golden, a / golden}})
                add(face, kSix, false);
            for (const float c : {-1.0f, 1.0f})
                add({a, b, c}, kSix, false);
        }
    return panels;
}

// Turns about the y axis or else the x axis. By 90 degrees, the first takes (0, 0, 1) to (1, 0, 0)
// and the second (0, 1, 0) to (0, 0, 1).
Vector3 turn(Vector3 v, double degrees, bool aboutUpright)
{
    const auto angle = float(degrees * std::numbers::pi / 180);
    const float sine = std::sin(angle), cosine = std::cos(angle);
    return aboutUpright ? Vector3{v.x * cosine + v.z * sine, v.y, v.z * cosine - v.x * sine}
                        : Vector3{v.x, v.y * cosine - v.z * sine, v.y * sine + v.z * cosine};
}

} // namespace

Paint ballPaint(CanvasPoint centre, double radius, double rolled, double turned)
{
    static const std::vector<Panel> kPanels = makePanels();
    return [=](CanvasPoint p)
    {
        const auto x = float((p.x - centre.x) / radius), y = float((centre.y - p.y) / radius);
        // Outside the circle the root is held at 0, so there is a colour there too; the figure
        // filled with this paint has to give the round edge.
        const Vector3 normal{x, y, std::sqrt(std::max(1 - x * x - y * y, 0.0f))};
        // The ball is rolled first and turned afterwards, so the turn is undone first.
        const Vector3 onBall = turn(turn(normal, -turned, true), -rolled, false);
        // The panel whose plane the ray meets first, and how near the next one is.
        float best = 0, second = 0;
        bool isDark = false;
        for (const Panel& panel : kPanels)
        {
            // The inverse of the distance at which a ray from the centre meets the plane: the
            // largest is the nearest plane. Planes behind the centre come out negative and never
            // win.
            const float reach = VEC3_dot(onBall, panel.normal) / panel.distance;
            if (reach > best)
            {
                second = std::exchange(best, reach);
                isDark = panel.isDark;
            }
            else
                second = std::max(second, reach);
        }
        constexpr float kSeam = 0.006f;
        // 0 where two panels meet, rising to 1 inside them; it darkens the seams below.
        const float seam = std::clamp((best - second) / kSeam, 0.0f, 1.0f);
        const Vector3 light = VEC3_normalize({-0.45f, 0.75f, 0.6f});
        const float lit = std::max(VEC3_dot(normal, light), 0.0f), rim = std::pow(1 - normal.z, 3.0f);
        const float shine = 0.35f * std::pow(lit, 24.0f);
        const float brightness = (0.28f + 0.75f * lit) * (0.55f + 0.45f * seam);
        const auto shade = [&](float colour, float sky)
        { return std::min(colour * brightness + shine + 0.22f * rim * sky, 1.0f); };
        return isDark ? CanvasColour{shade(0.09f, 0.5f), shade(0.11f, 0.7f), shade(0.17f, 1)}
                      : CanvasColour{shade(0.93f, 0.5f), shade(0.94f, 0.7f), shade(0.96f, 1)};
    };
}

Paint turfPaint(CanvasPoint vanishingPoint, double height, double travelled)
{
    return [=](CanvasPoint p)
    {
        // Ground at depth `below` under the horizon lies at `height / below`: with a height of
        // 100, a depth of 50 gives 2 and a depth of 10 gives 10. The minimum of 0.5 keeps the
        // division finite at the horizon and above it.
        const double below = std::max(p.y - vanishingPoint.y, 0.5), distance = height / below;
        const double ahead = distance + travelled, across = (p.x - vanishingPoint.x) / height * distance;
        // Far away the bands would flicker, so they melt into their mean.
        constexpr double kBand = 1.1, kFarthest = 14;
        // Steepens the sine before it is clamped: near the viewer a factor of up to 12 gives sharp
        // bands, far away 1 leaves a soft wave.
        const double edge = std::clamp(0.06 * below, 1.0, 12.0);
        const double wave = std::clamp(std::sin(ahead / kBand * std::numbers::pi) * edge, -1.0, 1.0);
        const double detail = std::clamp(1 - distance / kFarthest, 0.0, 1.0);
        const double blades = tiledNoise(across * 9 + 500, ahead * 9, 1000, 1000, 3) * 0.06 * detail;
        const auto brightness = float((0.72 + 0.1 * wave * detail + blades) * (0.35 + 0.65 * detail));
        return CanvasColour{0.24f * brightness, 0.5f * brightness, 0.27f * brightness};
    };
}

} // namespace Forge
