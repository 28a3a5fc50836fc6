#include "pres/hud/sketch_pad.h"

#include "geom2d/measure.h"
#include "render/frame/immediate.h"
#include "render/frame/projection.h"
#include "render/frame/renderer.h"

namespace SGSM
{
namespace
{

using Sample = SketchStroke::Sample;

constexpr float kSketchHeight = 50; // above the pitch, in units
constexpr float kStrokeWidth = 0.006f, kHeadSize = 0.126f, kStartGap = 0.033f, kShortestArrow = 0.123f;
constexpr int kDashSegments = 4;

// How wide the screen is in the strokes' coordinates, as a multiple of a 4:3 screen. Rings and arrowheads
// keep their shape and size on wider screens.
float screenWidening()
{
    constexpr float kStandardAspect = 4.0f / 3;
    return SGR_getAspect() / kStandardAspect;
}

// A quadratic Bezier curve whose width changes linearly.
struct SketchCurve
{
    Vector3 from, control, to;
    float width = 1, widening = 0;

    Sample operator()(float t) const
    {
        return {from * ((1 - t) * (1 - t)) + control * (2 * t * (1 - t)) + to * (t * t),
                width + widening * t};
    }
};

// Returns a function that places points by their distance along and to the right of a direction, in head
// sizes.
auto headAxes(Vector3 origin, Vector3 direction)
{
    const Vector3 along = VEC3_scaletolength(direction, kHeadSize), right{along.y, -along.x, 0};
    return [=](float forward, float side) { return origin + along * forward + right * side; };
}

// A little more than one turn that closes inwards, like a loop drawn by hand.
auto makeRing(Vector3 centre)
{
    return [=](float t)
    {
        constexpr float kRadius = 0.07f, kStartAngle = 6.8208f; // radians
        const float turned = (6.3f * t - 0.5f) * 1.1f, radius = kRadius * (1 - 0.2f * t);
        const float x = radius * std::sin(turned + kStartAngle),
                    y = 1.2f * radius * std::cos(turned + kStartAngle);
        return Sample{centre + Vector3{x - 0.027f * y, y + 0.429f * x, 0},
                      (5 * std::cos(1.5f * turned + 0.2f) + 21.005f) * kRadius};
    };
}

// The shaft takes half the time, and each of the head's three strokes a sixth.
auto makeArrow(Vector3 from, Vector3 control, Vector3 to)
{
    constexpr float kHeadLength = 0.4f, kEndGap = 0.028f, kHeadWidth = 0.978f;
    const Vector3 out = VEC3_normalize(to - control);
    const Vector3 end = to - out * (kHeadLength * kHeadSize + kEndGap);
    control -= out * (kHeadLength * kHeadSize);
    const SketchCurve shaft{from + VEC3_scaletolength(control - from, kStartGap), control, end, 1, 1.38f};
    const auto at = headAxes(end, end - control);
    const std::array<SketchCurve, 3> head{
        {{end, at(-0.06f, 0.1f), at(-0.04f, 0.2f), kHeadWidth},
         {at(-0.04f, 0.2f), at(0.035f, 0.1f), at(kHeadLength, 0), kHeadWidth},
         {at(kHeadLength, 0), at(-0.2038f, -0.1f), at(-0.04f, -0.2f), kHeadWidth, 1.103f}}};
    return [=](float t)
    {
        const float inHead = 6 * (t - 0.5f);
        const int stroke = std::min(int(inHead), 2);
        return t < 0.5f ? shaft(2 * t) : head[stroke](inHead - float(stroke));
    };
}

auto makeArrowHead(Vector3 tip, Vector3 direction)
{
    const auto at = headAxes(tip, direction);
    const SketchCurve in{at(-0.344f, 0.2f), at(-0.311f, 0.1f), tip},
        out{tip, at(-0.311f, -0.1f), at(-0.344f, -0.2f)};
    return [=](float t) { return t < 0.5f ? in(2 * t) : out(2 * t - 1); };
}

std::optional<Vector3> projectSketchPoint(Vector3 point, float height = kSketchHeight)
{
    point.y = height;
    if (MAT4_transformpoint(point, SGR_getViewMatrix()).z > -1)
        return {};
    const Vector4 pixel = SGR_projectToScreen(point);
    return Vector3{(2 * pixel.x / float(SGR_getScreenWidth()) - 1) * screenWidening(),
                   1 - 2 * pixel.y / float(SGR_getScreenHeight()), 0};
}

std::optional<Vector3> findControlPoint(const SketchRequest& request, Vector3 from, Vector3 to)
{
    constexpr float kRaise = 0.335f, kLoft = 0.6f, kBend = 0.167f;
    if (request.kind == SketchKind::raisedArrow)
        return (from + to) / 2 + Vector3{0, kRaise * std::fabs(to.x - from.x), 0};
    const Vector3 middle = (request.from + request.to) / 2, way = request.to - request.from;
    return request.lofted ? projectSketchPoint(middle, kLoft * MATCHMATH_planarLength(way))
                          : projectSketchPoint(middle + Vector3{way.z, 0, -way.x} * kBend);
}

std::optional<SketchStroke> makeStroke(const SketchRequest& request)
{
    constexpr std::uint32_t kBlue = 0x5FBCF5, kOrange = 0xFCA404;
    constexpr int kMostSegments = 40;
    constexpr float kSegmentsPerLength = 80;
    if (request.kind == SketchKind::arrowHead)
        return SketchStroke{.shape = makeArrowHead(request.from, request.to), .segments = 8};
    const std::optional<Vector3> from = projectSketchPoint(request.from);
    if (from && request.kind == SketchKind::ring)
        return SketchStroke{.shape = makeRing(*from), .segments = 64};
    const std::optional<Vector3> to = projectSketchPoint(request.to);
    if (!from || !to)
        return {};
    if (request.kind == SketchKind::dashedLine)
    {
        const Vector3 start = *from + VEC3_scaletolength(*to - *from, kStartGap);
        return SketchStroke{
            .shape = SketchCurve{start, (start + *to) / 2, *to},
            .segments = std::clamp(int(VEC3_distance(start, *to) * kSegmentsPerLength), 1, kMostSegments),
            .dashed = true};
    }
    const std::optional<Vector3> control = findControlPoint(request, *from, *to);
    if (!control || VEC3_distance(*from, *to) < kShortestArrow)
        return {};
    return SketchStroke{makeArrow(*from, *control, *to),
                        request.kind == SketchKind::curvedArrow ? kBlue : kOrange, kMostSegments};
}

void addSketchVertex(Vector3 point)
{
    SGR_addVertex({(point.x / screenWidening() + 1) * float(SGR_getScreenWidth()) / 2,
                   (1 - point.y) * float(SGR_getScreenHeight()) / 2, 1});
}

// An ellipse as wide as the stroke and half as long.
void drawCap(Vector3 centre, Vector3 across)
{
    constexpr int kSteps = 8;
    const Vector3 along{across.y / 2, -across.x / 2, 0};
    SGR_beginPrim(PrimitiveKind::triangleStrip);
    for (int i = 0; i <= kSteps; i++)
    {
        const SineCosine angle = MATH_sincos(0.5f * float(i) / kSteps);
        addSketchVertex(centre + across * angle.cosine + along * angle.sine);
        addSketchVertex(centre + across * angle.cosine - along * angle.sine);
    }
    SGR_endPrim();
}

// Draws the segments after `first` up to `last` as one band with round ends.
void drawBand(const SketchStroke& stroke, int first, int last, Vector3 offset)
{
    const auto sample = [&](int segment) { return stroke.shape(float(segment) / float(stroke.segments)); };
    const auto across = [&](int segment)
    {
        const Sample end = sample(segment);
        const Vector3 way = end.point - sample(segment - 1).point;
        return VEC3_scaletolength({-way.y, way.x, 0}, end.widthFactor * kStrokeWidth / 2);
    };
    SGR_beginPrim(PrimitiveKind::triangleStrip);
    for (int segment = first; segment <= last; segment++)
    {
        const Vector3 centre = sample(segment).point + offset, side = across(std::max(segment, first + 1));
        addSketchVertex(centre - side);
        addSketchVertex(centre + side);
    }
    SGR_endPrim();
    drawCap(sample(first).point + offset, across(first + 1));
    drawCap(sample(last).point + offset, across(last));
}

std::uint32_t shadowOf(std::uint32_t colour)
{
    return (colour >> 16) / 4 << 16 | (colour >> 8 & 0xFF) / 3 << 8 | (colour & 0xFF) / 4;
}

} // namespace

void SketchPad::AddSketch(const SketchRequest& request)
{
    if (std::optional<SketchStroke> stroke = makeStroke(request); stroke && m_strokes.size() < kMostStrokes)
    {
        stroke->duration = float(request.frames);
        m_strokes.push_back(std::move(*stroke));
    }
}

void SketchPad::Update(int frames)
{
    constexpr int kArrowHeadFrames = 10;
    for (std::size_t i = 0; i < m_strokes.size(); i++) // a stroke may add another
    {
        SketchStroke& stroke = m_strokes[i];
        if (stroke.segmentsDone == stroke.segments)
            continue;
        stroke.elapsed += float(frames);
        const float done = stroke.elapsed >= stroke.duration ? 1 : stroke.elapsed / stroke.duration;
        stroke.segmentsDone = int(done * float(stroke.segments));
        if (stroke.dashed && stroke.segmentsDone == stroke.segments)
        {
            const Vector3 end = stroke.shape(1).point;
            AddSketch({SketchKind::arrowHead, kArrowHeadFrames, false, end, end - stroke.shape(0).point});
        }
    }
}

void SketchPad::Draw() const
{
    constexpr Vector3 kShadowOffset{0, -1.0f / 150, 0};
    constexpr std::uint32_t kOpaque = 0xFF000000;
    if (m_strokes.empty())
        return;
    SGR_setDepthTest(false);
    SGR_setCullEnable(false);
    SGR_setTexture(nullptr);
    SGR_setAlphaTest(false);
    SGR_setBlendMode(BlendMode::opaque);
    SGR_setScreenSpace(true);
    for (const bool shadow : {true, false})
        for (const SketchStroke& stroke : m_strokes)
        {
            SGR_setColour(kOpaque | (shadow ? shadowOf(stroke.colour) : stroke.colour));
            const int period = stroke.dashed ? kDashSegments : stroke.segments + 1;
            for (int first = 0; first < stroke.segmentsDone; first += period)
                drawBand(stroke, first, std::min(first + period - 1, stroke.segmentsDone),
                         shadow ? kShadowOffset : Vector3{});
        }
    SGR_setScreenSpace(false);
    SGR_setAlphaTest(true);
    SGR_setDepthTest(true);
}

} // namespace SGSM
