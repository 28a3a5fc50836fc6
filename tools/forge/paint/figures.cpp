/*
 * Turns the arguments of a shape command into an outline. The readers take their arguments
 * strictly from left to right, so the order of the calls here is the order in which a source must
 * write them. readFigure chooses the reader by the command's name, and curved shapes become
 * polygons with many corners.
 */
#include "forge/paint/figures.h"

#include <numbers>

namespace Forge
{

constexpr int kCircleCorners = 180;

CanvasPoint readPoint(PaintArguments& arguments)
{
    // Braces evaluate from left to right, so x is read before y; a call with parentheses wouldn't
    // promise that.
    return {arguments.number(), arguments.number()};
}

Outline readPoints(PaintArguments& arguments, std::size_t atLeast)
{
    Outline points;
    // Up to the required count points are read without looking ahead, so missing numbers are left
    // to number() to deal with.
    while (points.size() < atLeast || arguments.numberFollows())
        points.push_back(readPoint(arguments));
    return points;
}

Outline rectangleOutline(CanvasPoint corner, double width, double height)
{
    const auto [x, y] = corner;
    return {{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}};
}

// Degrees count clockwise from straight up.
static CanvasPoint pointOnCircle(CanvasPoint centre, double radius, double degrees)
{
    // As y grows downwards, 0 degrees lies at y minus the radius and 90 degrees to the right of
    // the centre.
    const double angle = degrees * std::numbers::pi / 180;
    return {centre.x + radius * std::sin(angle), centre.y - radius * std::cos(angle)};
}

static Outline readStar(PaintArguments& arguments)
{
    constexpr double kPentagramInnerRadius = 0.382;
    const CanvasPoint centre = readPoint(arguments);
    const double radius = arguments.positiveNumber();
    const int points = arguments.keyword("points") ? arguments.wholeNumber(2, 360) : 5;
    const double inner = arguments.keyword("inner") ? arguments.positiveNumber() : kPentagramInnerRadius;
    const double turn = arguments.keyword("turn") ? arguments.number() : 0;
    Outline outline;
    // Tips and inner corners alternate, beginning with a tip. Five points make ten corners, 36
    // degrees apart. The inner radius is a fraction of the outer one.
    for (int i = 0; i < 2 * points; ++i)
        outline.push_back(pointOnCircle(centre, i % 2 ? radius * inner : radius, turn + 180.0 * i / points));
    return outline;
}

static Outline readArc(PaintArguments& arguments)
{
    const CanvasPoint centre = readPoint(arguments);
    const double inner = arguments.number(), outer = arguments.positiveNumber();
    const double from = arguments.number(), to = arguments.number();
    Outline outline;
    // Runs along the outer edge and then back along the inner one, so that the polygon closes into
    // a band. From 0 to 90 degrees the corners are half a degree apart.
    for (int i = 0; i <= kCircleCorners; ++i)
        outline.push_back(pointOnCircle(centre, outer, std::lerp(from, to, double(i) / kCircleCorners)));
    for (int i = kCircleCorners; i >= 0; --i)
        outline.push_back(pointOnCircle(centre, inner, std::lerp(from, to, double(i) / kCircleCorners)));
    return outline;
}

Outline readFigure(std::string_view name, PaintArguments& arguments)
{
    if (name == "polygon")
        return readPoints(arguments, 3);
    if (name == "blob")
        return smoothCurve(readPoints(arguments, 3), true);
    if (name == "star")
        return readStar(arguments);
    if (name == "arc")
        return readArc(arguments);
    // Unknown names are turned away before any argument is read.
    if (name != "rect" && name != "disc" && name != "ellipse")
        throw Error(std::string(name) + " is no command");
    // The place is the corner of a rectangle but the centre of a disc or an ellipse, whose numbers
    // are radii.
    const CanvasPoint place = readPoint(arguments);
    const double across = arguments.positiveNumber();
    const double down = name == "disc" ? across : arguments.positiveNumber();
    return name == "rect" ? rectangleOutline(place, across, down)
                          : ellipseOutline(place, across, down, kCircleCorners);
}

// A Catmull-Rom spline.
Outline smoothCurve(const Outline& points, bool closed)
{
    constexpr int kSteps = 12;
    const int count = int(points.size());
    // A closed curve wraps around, so -1 is the last point; an open one repeats its end points as
    // missing neighbours.
    const auto at = [&](int i) { return points[closed ? (i + count) % count : std::clamp(i, 0, count - 1)]; };
    const auto same = [](CanvasPoint a, CanvasPoint b) { return a.x == b.x && a.y == b.y; };
    Outline curve;
    for (int i = 0; i < (closed ? count : count - 1); ++i)
    {
        const CanvasPoint a = at(i - 1), b = at(i), c = at(i + 1), d = at(i + 2);
        // Step 0 gives b itself, and c is left to the next segment. Between two equal points
        // nothing is drawn; the segments on both sides then see no neighbour beyond the point,
        // which makes the corner sharp.
        for (int step = 0; step < kSteps && !same(b, c); ++step)
        {
            const double t = double(step) / kSteps;
            const auto mix = [t](double p, double q, double r, double s)
            { return q + t * (r - p + t * (2 * p - 5 * q + 4 * r - s + t * (3 * (q - r) + s - p))) / 2; };
            curve.push_back({mix(a.x, b.x, c.x, d.x), mix(a.y, b.y, c.y, d.y)});
        }
    }
    // No segment has added the end of an open curve. This needs at least one point.
    if (!closed)
        curve.push_back(points.back());
    return curve;
}

} // namespace Forge
