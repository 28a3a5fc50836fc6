/*
 * Paints polygons by measuring how much of each pixel they cover. Canvas::fill goes through the
 * rows that the outlines span, RowCoverage reports the touched pixels of a row with their
 * coverage, and blend mixes in the paint's colour by that share. The pixels hold premultiplied
 * alpha all the while, and picture() alone turns them back into straight colours.
 */
#include "forge/paint/canvas.h"

#include <numbers>

namespace Forge
{

Paint solidPaint(CanvasColour colour)
{
    return [colour](CanvasPoint) { return colour; };
}

Outline ellipseOutline(CanvasPoint centre, double radiusX, double radiusY, int corners)
{
    Outline outline;
    for (int i = 0; i < corners; ++i)
    {
        const double angle = 2 * std::numbers::pi * i / corners;
        outline.push_back({centre.x + radiusX * std::cos(angle), centre.y + radiusY * std::sin(angle)});
    }
    return outline;
}

std::vector<Outline> strokeOutlines(std::span<const CanvasPoint> points, double width)
{
    const double half = width / 2;
    // Wider lines get rounder joints: a width of 3 gives 10 corners, 20 gives 40, and from 32 on
    // it stays at 64.
    const int jointCorners = std::clamp(int(width * 2), 10, 64);
    std::vector<Outline> pieces;
    for (std::size_t i = 0; i < points.size(); ++i)
    {
        pieces.push_back(ellipseOutline(points[i], half, half, jointCorners));
        // The first point is paired with itself, so it gets only its disc. The length check also
        // skips repeated points, which would divide by zero.
        const CanvasPoint a = points[i > 0 ? i - 1 : 0], b = points[i];
        if (const double length = std::hypot(b.x - a.x, b.y - a.y); length > 1e-9)
        {
            // This vector is perpendicular to the segment and half the width long. From (0, 0) to
            // (10, 0) with width 4 it is (0, -2), and the corners become (0, -2), (10, -2), (10,
            // 2) and (0, 2).
            const double x = (b.y - a.y) / length * half, y = (a.x - b.x) / length * half;
            pieces.push_back(
                {{a.x + x, a.y + y}, {b.x + x, b.y + y}, {b.x - x, b.y - y}, {a.x - x, a.y - y}});
        }
    }
    return pieces;
}

namespace
{

// The coverage of one row of pixels. Several scan lines cross the row, and on each the part inside the
// outlines counts with its exact length.
class RowCoverage
{
public:
    explicit RowCoverage(int width) : m_coverage(width) {}

    // Calls visit(x, coverage) for each pixel of the row that the outlines touch.
    void scan(std::span<const Outline> outlines, int row, auto visit)
    {
        m_first = m_coverage.size();
        m_end = 0;
        for (int line = 0; line < kScanLines; ++line)
            addScanLine(outlines, row + (line + 0.5) / kScanLines);
        // Reading a sum also sets it back to 0, so the next row starts with a clean buffer without
        // clearing all of it. The minimum takes off what rounding adds beyond full coverage.
        for (std::size_t x = m_first; x < m_end; ++x)
            if (const float sum = std::exchange(m_coverage[x], 0); sum > 0)
                visit(int(x), std::min(1.0f, sum / kScanLines));
    }

private:
    static constexpr int kScanLines = 8;

    void addScanLine(std::span<const Outline> outlines, double y)
    {
        m_spans.clear();
        for (const Outline& outline : outlines)
        {
            m_crossings.clear();
            for (std::size_t i = 0; i < outline.size(); ++i)
            {
                const CanvasPoint a = outline[i], b = outline[(i + 1) % outline.size()];
                // An end exactly on the line counts as above it, so a corner shared by two edges
                // isn't counted twice where the outline passes through. Level edges never pass the
                // test, which keeps the division from being by zero.
                if ((a.y <= y) != (b.y <= y))
                    m_crossings.push_back(a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x));
            }
            std::ranges::sort(m_crossings);
            // Between the first and second crossing is inside, between the second and third
            // outside, and so on: the even-odd rule, for each outline by itself.
            for (std::size_t i = 0; i + 1 < m_crossings.size(); i += 2)
                m_spans.emplace_back(m_crossings[i], m_crossings[i + 1]);
        }
        // Where spans overlap, they count once.
        std::ranges::sort(m_spans);
        // Everything left of this is already counted. Spans 2 to 6 and 4 to 9 add 2 to 6 and then
        // 6 to 9. Starting at 0 also cuts off what lies left of the canvas.
        double covered = 0;
        for (const auto& [left, right] : m_spans)
        {
            addSpan(std::max(left, covered), std::min(right, double(m_coverage.size())));
            covered = std::max(covered, right);
        }
    }

    void addSpan(double left, double right)
    {
        if (!(left < right))
            return;
        m_first = std::min(m_first, std::size_t(left));
        m_end = std::max(m_end, std::size_t(std::ceil(right)));
        // Goes from one pixel border to the next. A span from 2.25 to 4.5 adds 0.75 to pixel 2, 1
        // to pixel 3 and 0.5 to pixel 4.
        for (double x = left; x < right; x = std::floor(x) + 1)
            m_coverage[std::size_t(x)] += float(std::min(right, std::floor(x) + 1) - x);
    }

    std::vector<float> m_coverage;
    std::size_t m_first = 0, m_end = 0; // the pixels touched so far
    std::vector<double> m_crossings;
    std::vector<std::pair<double, double>> m_spans;
};

} // namespace

Canvas::Canvas(int width, int height)
    : m_width(width), m_height(height), m_pixels(std::size_t(width) * height, {0, 0, 0, 0})
{
}

static void paintOver(CanvasColour& pixel, CanvasColour premultiplied, float share)
{
    // The share scales colour and alpha alike, so the result is premultiplied again. Opaque white
    // with share 0.5 over a transparent pixel gives 0.5 in all four channels.
    const float kept = 1 - premultiplied.alpha * share;
    pixel = {pixel.red * kept + premultiplied.red * share, pixel.green * kept + premultiplied.green * share,
             pixel.blue * kept + premultiplied.blue * share,
             pixel.alpha * kept + premultiplied.alpha * share};
}

void Canvas::blend(int x, int y, CanvasColour colour, float coverage)
{
    // With alpha 1 a straight colour equals its premultiplied form, so the colour's own alpha can
    // move into the share.
    paintOver(m_pixels[std::size_t(y) * m_width + x], {colour.red, colour.green, colour.blue, 1},
              colour.alpha * coverage);
}

void Canvas::fill(std::span<const Outline> outlines, const Paint& paint)
{
    // Without any points top stays below bottom on the picture, and the loop over the rows doesn't
    // run.
    double top = m_height, bottom = 0;
    for (const Outline& outline : outlines)
        for (const CanvasPoint point : outline)
        {
            top = std::min(top, point.y);
            bottom = std::max(bottom, point.y);
        }
    RowCoverage row(m_width);
    for (int y = int(std::max(top, 0.0)); y < std::min<double>(m_height, bottom); ++y)
        row.scan(outlines, y,
                 [&](int x, float coverage) {
                     blend(x, y, paint({x + 0.5, y + 0.5}), coverage);
                 });
}

void Canvas::fillAll(const Paint& paint)
{
    for (int y = 0; y < m_height; ++y)
        for (int x = 0; x < m_width; ++x)
            blend(x, y, paint({x + 0.5, y + 0.5}), 1);
}

void Canvas::composite(const Canvas& layer, const Canvas& mask)
{
    // Pixels are matched by index, so both canvases must have this one's size. The layer's are
    // premultiplied already and go in as they are.
    for (std::size_t i = 0; i < m_pixels.size(); ++i)
        paintOver(m_pixels[i], layer.m_pixels[i], mask.m_pixels[i].alpha);
}

void Canvas::shade(const std::function<float(CanvasPoint)>& brightness)
{
    for (int y = 0; y < m_height; ++y)
        for (int x = 0; x < m_width; ++x)
        {
            CanvasColour& pixel = m_pixels[std::size_t(y) * m_width + x];
            const float factor = brightness({x + 0.5, y + 0.5});
            // A premultiplied channel must not exceed alpha, or its straight colour would lie
            // above 1.
            for (float* channel : {&pixel.red, &pixel.green, &pixel.blue})
                *channel = std::clamp(*channel * factor, 0.0f, pixel.alpha);
        }
}

Picture Canvas::picture() const
{
    const auto toByte = [](float value) { return std::uint32_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    Picture picture = {m_width, m_height, {}};
    picture.pixels.reserve(m_pixels.size());
    for (const CanvasColour& pixel : m_pixels)
    {
        // A fully transparent pixel has no colour to recover; 0 avoids the division and makes it
        // transparent black.
        const float straighten = pixel.alpha > 0 ? 1 / pixel.alpha : 0;
        picture.pixels.push_back(toByte(pixel.alpha) << 24 | toByte(pixel.red * straighten) << 16 |
                                 toByte(pixel.green * straighten) << 8 | toByte(pixel.blue * straighten));
    }
    return picture;
}

} // namespace Forge
