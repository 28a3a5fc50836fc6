/*
 * Turns one drawn element of a movie into a triangle mesh and a shape character. shapeOf leads the
 * way: it builds a contour, tidies it, derives the fill from it, and then lays rings of vertices
 * that joinRings connects into strips. A plain fill also gets its inside from ear clipping, while
 * a radial one consists of rings alone. Tidying has to come first, because the mitres need edges
 * with a length and a clockwise order. The finished mesh goes into the workshop's parts, together
 * with the picture if there is one.
 */
#include "forge/movie/shapes.h"

#include "system/angle.h"

#include <numeric>
#include <sstream>

namespace Forge::Movie
{
namespace
{

struct Contour
{
    std::vector<KivPoint> points;
    // An open contour has no edge from its last point back to its first, so it can only be drawn
    // as an outline.
    bool closed = true;
};

// The order must match the list of names in fillOf, whose index is cast to this type.
enum class Gradient
{
    none,
    down,
    right,
    radial
};

struct Fill
{
    Gradient gradient;
    // `from` is the colour at the top, the left or the centre, `to` the one at the opposite end.
    std::uint32_t from, to; // 0xAARRGGBB
    KivBounds bounds;

    // Mixes the four channels one by one, from the highest byte down. Halfway from 0xFF000000 to
    // 0xFFFFFFFF a colour channel is 127.5, rounded to 128, which gives 0xFF808080. The clamp
    // keeps a channel within its 8 bits.
    std::uint32_t blend(float share) const
    {
        std::uint32_t colour = 0;
        for (const int shift : {24, 16, 8, 0})
            colour =
                colour << 8 |
                std::uint32_t(std::lround(std::lerp(float(from >> shift & 0xFF), float(to >> shift & 0xFF),
                                                    std::clamp(share, 0.0f, 1.0f))));
        return colour;
    }
    // A radial fill gets `from` here as well, which is what its outline is drawn in; its rings
    // call blend themselves.
    std::uint32_t at(KivPoint p) const
    {
        return gradient == Gradient::down    ? blend((p.y - bounds.top) / (bounds.bottom - bounds.top))
               : gradient == Gradient::right ? blend((p.x - bounds.left) / (bounds.right - bounds.left))
                                             : from;
    }
};

constexpr std::uint32_t kColourBits = 0xFFFFFF;
// A fringe reaches this far to both sides of the true edge, which makes it one pixel wide.
constexpr float kHalfPixel = 0.5f;

// Positive where a, b, c turn clockwise on the screen.
float turnOf(KivPoint a, KivPoint b, KivPoint c)
{
    // This is twice the signed area of the triangle: (0,0), (1,0), (1,1) gives 1, the last two
    // swapped give -1, and points on one line give 0.
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

Contour boxContour(float width, float height, float leanDegrees)
{
    // MATH_sincos takes whole turns, hence the division by 360. The top moves right by the height
    // times the tangent of the lean, and the width includes that shift: 100 by 20 at 45 degrees
    // gives (20,0), (100,0), (80,20), (0,20).
    const auto [sine, cosine] = MATH_sincos(leanDegrees / 360);
    const float shift = height * sine / cosine;
    return {{{shift, 0}, {width, 0}, {width - shift, height}, {0, height}}};
}

Contour ellipseContour(float width, float height)
{
    // The corners grow with the square root of the size: a circle 100 wide gets 60. Below a size
    // of 4 it stays at 12, from 256 on at 96.
    const int corners = std::clamp(int(6 * std::sqrt(std::max(width, height))), 12, 96);
    Contour contour;
    for (int i = 0; i < corners; ++i)
    {
        const auto [sine, cosine] = MATH_sincos(float(i) / float(corners));
        contour.points.push_back({width / 2 * (1 + cosine), height / 2 * (1 + sine)});
    }
    return contour;
}

KivPoint bezierPoint(std::vector<KivPoint> controls, float t)
{
    // Each round replaces neighbours by the point between them and drops the last, until one is
    // left (de Casteljau). With x at 0, 8, 8 and t = 0.5 the rounds give 4, 8 and then 6. Going
    // upwards lets the list be overwritten in place, as controls[i + 1] is still the old value
    // when it is read.
    for (; controls.size() > 1; controls.pop_back())
        for (std::size_t i = 0; i + 1 < controls.size(); ++i)
            controls[i] = {std::lerp(controls[i].x, controls[i + 1].x, t),
                           std::lerp(controls[i].y, controls[i + 1].y, t)};
    return controls[0];
}

// Reads "x,y x,y Q x,y x,y C x,y x,y x,y Z": corners, Bézier curves with one or two control points, and an
// end that closes the path.
Contour pathContour(std::string path, const Where& where)
{
    constexpr int kStepsOfCurve = 16;
    std::ranges::replace(path, ',', ' ');
    std::istringstream words(path);
    Contour contour{.closed = false};
    const auto readPoint = [&]
    {
        KivPoint point;
        if (!(words >> point.x >> point.y))
            where.fail("a point is written x,y");
        return point;
    };
    while (!(words >> std::ws).eof())
    {
        const int letter = words.peek();
        // Taking the letter off the stream also yields its code, which is not zero and so becomes
        // true.
        if (letter == 'Z')
            contour.closed = words.get();
        else if ((letter == 'Q' || letter == 'C') && !contour.points.empty())
        {
            words.get();
            // The braces guarantee that the points are read from left to right. A curve starts at
            // the last point so far; as a first word, "Q" or "C" falls through to readPoint and is
            // refused there.
            std::vector<KivPoint> controls = {contour.points.back(), readPoint(), readPoint()};
            if (letter == 'C')
                controls.push_back(readPoint());
            // Starts at 1 because the point at 0 is already in the contour.
            for (int step = 1; step <= kStepsOfCurve; ++step)
                contour.points.push_back(bezierPoint(controls, float(step) / kStepsOfCurve));
        }
        else
            contour.points.push_back(readPoint());
    }
    return contour;
}

// Drops repeated points and makes a closed contour run clockwise.
void tidy(Contour& contour)
{
    std::vector<KivPoint>& points = contour.points;
    const auto same = [](KivPoint a, KivPoint b) { return a.x == b.x && a.y == b.y; };
    // A repeated point would make an edge of length 0, by which mitreAt would divide. In a closed
    // contour the last point and the first are neighbours too.
    points.erase(std::unique(points.begin(), points.end(), same), points.end());
    if (contour.closed && points.size() > 1 && same(points.front(), points.back()))
        points.pop_back();
    float area = 0;
    // Adds up a fan of triangles around the first point, which gives twice the signed area even if
    // the contour has dents. The square (0,0), (0,10), (10,10), (10,0) gives -200 and is reversed.
    // Both the outward normals and the ear test rely on this direction.
    for (std::size_t i = 2; i < points.size(); ++i)
        area += turnOf(points[0], points[i - 1], points[i]);
    if (area < 0)
        std::ranges::reverse(points);
}

// Returns the step at a corner that moves both of its edges outwards by 1.
KivPoint mitreAt(const Contour& contour, std::size_t i)
{
    constexpr float kSharpest = 0.25f; // limits the spike at a sharp corner
    const std::size_t count = contour.points.size();
    const auto normalOfEdge = [&](std::size_t from)
    {
        const KivPoint a = contour.points[from], b = contour.points[(from + 1) % count];
        const float length = std::hypot(b.x - a.x, b.y - a.y);
        // Points to the left of the direction of travel, which is outwards on a clockwise contour:
        // the top edge runs right, and its normal is (0,-1).
        return KivPoint{(b.y - a.y) / length, (a.x - b.x) / length};
    };
    // The ends of an open contour have only one edge, which then counts as both.
    const KivPoint before = normalOfEdge(contour.closed || i > 0 ? (i + count - 1) % count : i);
    const KivPoint after = contour.closed || i + 1 < count ? normalOfEdge(i) : before;
    // At the top left corner of a box the normals (-1,0) and (0,-1) have a product of 0, so the
    // step is (-1,-1). On a straight line the divisor is 2 and the step is the normal itself.
    const float divisor = std::max(1 + before.x * after.x + before.y * after.y, kSharpest);
    return {(before.x + after.x) / divisor, (before.y + after.y) / divisor};
}

// Joins the last ring of `count` vertices to the ring before it, if there is one.
void joinRings(Mesh& mesh, std::uint32_t count, bool closed)
{
    // Both rings must have `count` vertices and lie directly behind one another. For the first
    // ring `outer` is 0, so the loop never uses the wrapped value of `inner`. An open ring gets
    // one quad fewer, as nothing joins its ends.
    const auto outer = std::uint32_t(mesh.vertices.size()) - count, inner = outer - count;
    for (std::uint32_t i = 0; outer > 0 && i + !closed < count; ++i)
    {
        const std::uint32_t next = (i + 1) % count;
        mesh.indices.insert(mesh.indices.end(),
                            {inner + i, outer + i, outer + next, inner + i, outer + next, inner + next});
    }
}

// Adds a copy of the contour, moved outwards by so many units and pixels.
void addRing(Mesh& mesh, const Contour& contour, const Fill& fill, float units, float pixels,
             bool transparent)
{
    for (std::size_t i = 0; i < contour.points.size(); ++i)
    {
        const KivPoint point = contour.points[i], mitre = mitreAt(contour, i);
        // The offset in pixels is stored beside the position, not added to it. A transparent
        // vertex keeps its colour and loses only its alpha, so the fringe does not shift towards
        // black.
        mesh.vertices.push_back({{point.x + mitre.x * units, point.y + mitre.y * units},
                                 {mitre.x * pixels, mitre.y * pixels},
                                 transparent ? fill.at(point) & kColourBits : fill.at(point)});
    }
    joinRings(mesh, std::uint32_t(contour.points.size()), contour.closed);
}

// Triangulates the first ring by ear clipping.
void addInterior(Mesh& mesh, const std::vector<KivPoint>& points, const Where& where)
{
    // The numbers of the points serve as vertex numbers, so the ring made from these points must
    // be the first in the mesh.
    std::vector<std::uint32_t> left(points.size());
    std::iota(left.begin(), left.end(), 0);
    for (std::size_t at = 0, misses = 0; left.size() >= 3; at %= left.size())
    {
        const std::uint32_t a = left[(at + left.size() - 1) % left.size()], b = left[at],
                            c = left[(at + 1) % left.size()];
        const auto liesInside = [&](std::uint32_t p)
        {
            return p != a && p != b && p != c && turnOf(points[a], points[b], points[p]) >= 0 &&
                   turnOf(points[b], points[c], points[p]) >= 0 &&
                   turnOf(points[c], points[a], points[p]) >= 0;
        };
        const float turn = turnOf(points[a], points[b], points[c]);
        // An ear is a corner that turns clockwise and has no other remaining point in its triangle
        // or on its border. Corners on a straight line go as well, with a triangle of no area, so
        // that they cannot block the search. A contour of n points ends up as n - 2 triangles.
        if (turn == 0 || (turn > 0 && std::ranges::none_of(left, liesInside)))
        {
            mesh.indices.insert(mesh.indices.end(), {a, b, c});
            left.erase(left.begin() + std::ptrdiff_t(at));
            // The next corner has moved into this place, so `at` stays. Only a whole round without
            // an ear means that none is left to find.
            misses = 0;
        }
        else if (++at, ++misses > left.size())
            where.fail("this shape crosses itself");
    }
}

// Rings from the centre to the rim. The colour changes fastest near the centre, like a glow.
void addRadialFill(Mesh& mesh, const Contour& contour, const Fill& fill)
{
    constexpr int kRings = 8;
    const KivPoint centre = {(fill.bounds.left + fill.bounds.right) / 2,
                             (fill.bounds.top + fill.bounds.bottom) / 2};
    // 96 corners give a stride of 4 and so 24 vertices to a ring; below 32 corners all are used.
    const std::size_t stride =
        contour.points.size() / 32 + 1; // a glow has no edge that would show the corners
    for (int ring = 0; ring <= kRings; ++ring)
    {
        // Ring 0 lies entirely on the centre and ring 8 on the contour. Halfway, at t = 0.5, the
        // colour has already gone 0.75 of its way.
        const float t = float(ring) / kRings;
        std::uint32_t count = 0;
        for (std::size_t i = 0; i < contour.points.size(); i += stride, ++count)
            mesh.vertices.push_back(
                {{std::lerp(centre.x, contour.points[i].x, t), std::lerp(centre.y, contour.points[i].y, t)},
                 {},
                 fill.blend(t * (2 - t))});
        joinRings(mesh, count, true);
    }
}

Contour contourOf(const Item& item, Attributes& attributes)
{
    if (item.keyword == "curve")
        return pathContour(attributes.text("path"), item.where);
    // The added "Z" closes a polygon without the author having to write it.
    if (item.keyword == "polygon")
        return pathContour(attributes.text("points") + " Z", item.where);
    const float width = attributes.number("width", {}), height = attributes.number("height", {});
    return item.keyword == "ellipse" ? ellipseContour(width, height)
                                     : boxContour(width, height, attributes.number("lean", 0));
}

Fill fillOf(Attributes& attributes, const Contour& contour)
{
    const std::uint32_t colour = attributes.colour("colour", kColourBits);
    // Percent become a byte, rounded down: 50 gives 127. Without "to" the start colour stays, so
    // "toAlpha" alone makes a fade.
    const auto toAlpha = std::uint32_t(attributes.whole("toAlpha", 100, 0, 100) * 255 / 100);
    Fill fill{Gradient(attributes.oneOf("gradient", {"none", "down", "right", "radial"})),
              ~kColourBits | colour, toAlpha << 24 | attributes.colour("to", colour)};
    for (const auto [x, y] : contour.points)
        KivExtendBounds({}, fill.bounds, {x, y, x, y});
    return fill;
}

std::int32_t bitmapOf(const Item& item, Attributes& attributes, Workshop& workshop)
{
    const std::string file = attributes.text("file");
    // Without a reader the result is the same as for a picture that cannot be read: the element is
    // refused.
    std::optional<Picture> picture = workshop.readPicture ? workshop.readPicture(file) : std::nullopt;
    if (!picture)
        item.where.fail("the picture \"" + file + "\" cannot be read");
    // The empty record only reserves the character's number, under which the picture itself is
    // kept in `bitmaps`.
    const std::int32_t character = workshop.parts.add(KivBitmapRecord{});
    workshop.parts.bitmaps.emplace_back(character, std::move(*picture));
    return character;
}

} // namespace

bool isShapeKeyword(std::string_view keyword)
{
    return keyword == "box" || keyword == "ellipse" || keyword == "polygon" || keyword == "curve" ||
           keyword == "picture";
}

std::int32_t shapeOf(const Item& item, Attributes& attributes, Workshop& workshop)
{
    Contour contour = contourOf(item, attributes);
    const float outline = attributes.number("outline", 0);
    // Without an outline the inside is filled, which takes a closed contour even where a curve has
    // no "Z". This must be settled before tidy and the count of points, as both depend on it.
    contour.closed = contour.closed || outline == 0;
    tidy(contour);
    if (contour.points.size() < (contour.closed ? 3u : 2u))
        item.where.fail("this shape has too few points");
    const Fill fill = fillOf(attributes, contour);

    Mesh mesh;
    if (outline > 0)
    {
        // Four rings from the inside outwards make three strips: fringe, line, fringe. An outline
        // of 4 has its edges at -2 and 2 units, with a pixel of fading around each.
        addRing(mesh, contour, fill, -outline / 2, -kHalfPixel, true);
        addRing(mesh, contour, fill, -outline / 2, kHalfPixel, false);
        addRing(mesh, contour, fill, outline / 2, -kHalfPixel, false);
        addRing(mesh, contour, fill, outline / 2, kHalfPixel, true);
    }
    else if (fill.gradient == Gradient::radial)
        addRadialFill(mesh, contour, fill);
    else
    {
        // The inside ends half a pixel before the edge, and the last ring fades from there.
        // addInterior adds only indices, so the two rings still follow one another for joinRings.
        addRing(mesh, contour, fill, 0, -kHalfPixel, false);
        addInterior(mesh, contour.points, item.where);
        addRing(mesh, contour, fill, 0, kHalfPixel, true);
    }
    // 0 stands for no bitmap; it cannot be mistaken for one, since characters count from 1.
    const std::int32_t bitmap = item.keyword == "picture" ? bitmapOf(item, attributes, workshop) : 0;
    mesh.head = {workshop.parts.add(KivShapeRecord{.bounds = fill.bounds}), bitmap, fill.bounds,
                 std::uint32_t(mesh.vertices.size()), std::uint32_t(mesh.indices.size())};
    return workshop.parts.meshes.emplace_back(std::move(mesh)).head.character;
}

} // namespace Forge::Movie
