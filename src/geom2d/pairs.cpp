// Where the boundaries of any two shapes meet, and which shape contains which.
//
// Every boundary consists of straight pieces and arcs, so three functions, one for each pair of such pieces,
// serve all pairs of classes. They calculate in double precision and test a point before it is rounded to
// floats: tested afterwards, a line would miss some of the segments that it crosses near an end.
#include "geom2d/polygon.h"
#include "geom2d/round.h"
#include "system/angle.h"

namespace Geom2D
{

namespace
{

constexpr double kToleranceSquared = double(GEOM2D_TOLERANCE) * GEOM2D_TOLERANCE;

// A point or an offset.
struct Exact
{
    double x, y;

    Exact(double fromX, double fromY) : x(fromX), y(fromY) {}
    Exact(Point point) : x(point.x), y(point.y) {}
    explicit Exact(const Direction& direction) : x(direction.dx), y(direction.dy) {}
    Point rounded() const { return {float(x), float(y)}; }

    friend Exact operator+(Exact a, Exact b) { return {a.x + b.x, a.y + b.y}; }
    friend Exact operator-(Exact a, Exact b) { return {a.x - b.x, a.y - b.y}; }
    friend Exact operator*(Exact a, double factor) { return {a.x * factor, a.y * factor}; }
};

double dot(Exact a, Exact b)
{
    return a.x * b.x + a.y * b.y;
}
double cross(Exact a, Exact b)
{
    return a.x * b.y - a.y * b.x;
}
double square(Exact a)
{
    return dot(a, a);
}

// The points start + t * along, for t from `first` to `last`.
struct Straight
{
    static constexpr double kEndless = std::numeric_limits<double>::infinity();

    Exact start, along;
    double first = 0, last = 1;

    Exact begin() const { return start; }
    bool isLine() const { return first == -kEndless; }
    bool isRay() const { return first == 0 && last == kEndless; }
    Exact at(double t) const { return start + along * t; }
    // Tells whether at(t) is one of the points, or no farther from the nearest than the tolerance.
    bool reaches(double t) const
    {
        const double beyond = std::max({first - t, t - last, 0.0});
        return beyond * beyond * square(along) <= kToleranceSquared;
    }
    bool has(Exact point) const
    {
        const double length = square(along);
        const double t = length > 0 ? std::clamp(dot(point - start, along) / length, first, last) : 0;
        return square(point - at(t)) <= kToleranceSquared;
    }
};

// A circle, or the part of it that lies between the angles of a sector.
struct Arc
{
    Exact centre;
    double radius;
    const RingSector* sector = nullptr;

    Exact begin() const { return centre + Exact(radius, 0); }
    bool faces(Exact point) const
    {
        return !sector || Angle((point - centre).rounded()).isBetween(sector->getStart(), sector->getEnd());
    }
    bool has(Exact point) const { return std::sqrt(square(point - centre)) == radius && faces(point); }
};

// forEachPiece calls the function with each piece of a shape's boundary.

template<class Function>
void forEachPiece(const Line& line, const Function& function)
{
    function(Straight{line.getPoint(), Exact(line), -Straight::kEndless, Straight::kEndless});
}

template<class Function>
void forEachPiece(const Ray& ray, const Function& function)
{
    function(Straight{ray.getOrigin(), Exact(ray), 0, Straight::kEndless});
}

template<class Function>
void forEachPiece(const Segment& segment, const Function& function)
{
    function(Straight{segment.getStart(), Exact(segment.getEnd()) - segment.getStart()});
}

template<class Function>
void forEachPiece(std::span<const Point> corners, const Function& function)
{
    for (std::size_t i = 0; i < corners.size(); i++)
        function(Straight{corners[i], Exact(corners[i + 1 < corners.size() ? i + 1 : 0]) - corners[i]});
}

template<class Function>
void forEachPiece(const Square& square, const Function& function)
{
    forEachPiece(std::span<const Point>(square.getCorners()), function);
}

template<class Function>
void forEachPiece(const Polygon& polygon, const Function& function)
{
    if (polygon.isValid())
        forEachPiece(polygon.getVertices(), function);
}

template<class Function>
void forEachPiece(const Circle& circle, const Function& function)
{
    function(Arc{circle.getCentre(), circle.getRadius()});
}

template<class Function>
void forEachPiece(const RingSector& sector, const Function& function)
{
    const Exact centre = sector.getCentre();
    for (const Angle& edge : {sector.getStart(), sector.getEnd()})
    {
        const Exact outward(Vector{edge});
        function(Straight{centre + outward * sector.getInnerRadius(),
                          outward * (double(sector.getOuterRadius()) - sector.getInnerRadius())});
    }
    for (const float radius : {sector.getInnerRadius(), sector.getOuterRadius()})
        function(Arc{centre, radius, &sector});
}

// Parallel pieces share a point if an end of one lies on the other.
std::optional<Exact> findSharedPoint(const Straight& a, const Straight& b)
{
    for (const Exact end : {a.start, a.at(a.last)})
        if (b.has(end))
            return end;
    return a.has(b.start) ? std::optional(b.start) : std::nullopt;
}

bool areParallel(Exact a, Exact b)
{
    // Directions shorter than 1 are brought to that length, or all short ones would pass for parallel.
    const double crossed = cross(a, b);
    return crossed * crossed <= kToleranceSquared * std::min(square(a), 1.0) * std::min(square(b), 1.0);
}

// meet calls `found` with each point that two pieces share.

template<class Found>
void meet(const Straight& a, const Straight& b, const Found& found)
{
    if (!areParallel(a.along, b.along))
    {
        const Exact offset = b.start - a.start;
        const double crossed = cross(a.along, b.along);
        const double t = cross(offset, b.along) / crossed;
        if (a.reaches(t) && b.reaches(cross(offset, a.along) / crossed))
            found(a.at(t));
    }
    else if (const auto shared = findSharedPoint(a, b))
    {
        // They share more than one point. A line gives its own, and so does the first of two segments, even
        // if it lies outside the other piece; rays give one that lies on both.
        const bool isRay = a.isRay() || b.isRay();
        found(a.isLine() ? a.start : b.isLine() ? b.start : isRay ? *shared : a.start);
    }
}

template<class Found>
void meet(const Straight& straight, const Arc& arc, const Found& found)
{
    const Exact offset = straight.start - arc.centre;
    const double a = square(straight.along), b = 2 * dot(offset, straight.along),
                 c = square(offset) - arc.radius * arc.radius;
    const double discriminant = b * b - 4 * a * c;
    const auto test = [&](double t)
    {
        if (straight.reaches(t) && arc.faces(straight.at(t)))
            found(straight.at(t));
    };
    // The tolerance is meant for a direction of length 1 and must not swallow a small circle.
    if (a > 0 && std::fabs(discriminant) <= GEOM2D_TOLERANCE * a * std::min(arc.radius * arc.radius, 1.0))
        test(-b / (2 * a)); // touches
    else if (a > 0 && discriminant > 0)
        for (const double root : {-std::sqrt(discriminant), std::sqrt(discriminant)})
            test((-b + root) / (2 * a));
}

template<class Found>
void meet(const Arc& arc, const Straight& straight, const Found& found)
{
    meet(straight, arc, found);
}

template<class Found>
void meet(const Arc& a, const Arc& b, const Found& found)
{
    const auto test = [&](Exact point)
    {
        if (a.faces(point) && b.faces(point))
            found(point);
    };
    const Exact offset = b.centre - a.centre;
    const double distance = std::sqrt(square(offset));
    if (a.radius == b.radius && a.centre.rounded().isEqual(b.centre.rounded()))
        test(a.begin()); // the same circle
    else if (distance < a.radius + b.radius && std::fabs(a.radius - b.radius) < distance)
    {
        const Exact outward = offset * (1 / distance), aside(outward.y, -outward.x);
        const double toChord =
            (a.radius * a.radius - b.radius * b.radius + distance * distance) / (2 * distance);
        const double halfChord = std::sqrt(std::max(a.radius * a.radius - toChord * toChord, 0.0));
        test(a.centre + outward * toChord + aside * halfChord);
        test(a.centre + outward * toChord - aside * halfChord);
    }
    else if (GEOM2D_isEqual(distance, a.radius + b.radius))
        test(a.centre + offset * (a.radius / distance)); // touch from outside
}

// The place of a class in ShapeRef::Pointer. Of two orders the one with the lower class first is computed.
template<class Object>
constexpr std::size_t kClass = ShapeRef::Pointer(static_cast<const Object*>(nullptr)).index();

template<class First, class Second>
unsigned intersect(const First& first, const Second& second, Points points)
{
    constexpr std::size_t kFirst = kClass<First>, kSecond = kClass<Second>;
    unsigned count = 0;
    if constexpr (kFirst > kSecond)
        return intersect(second, first, points);
    else if constexpr (std::is_same_v<First, Point> ||
                       (std::is_same_v<First, Square> && std::is_same_v<Second, Square>))
        return 0;
    else if constexpr (std::is_same_v<Second, Point>)
    {
        forEachPiece(first, [&](const auto& piece) { count += piece.has(second); });
        if constexpr (std::is_same_v<First, RingSector>)
            count = std::min(count, 1u);
        const std::size_t written = std::min<std::size_t>(points.size(), std::max(count, 1u));
        std::ranges::fill(points.first(written), second);
        return count;
    }
    else
    {
        const auto found = [&](Exact point)
        {
            if (count < points.size())
                points[count] = point.rounded();
            count++;
        };
        forEachPiece(first, [&](const auto& piece)
                     { forEachPiece(second, [&](const auto& other) { meet(piece, other, found); }); });
    }
    return count;
}

bool isInside(const Circle& circle, Exact point)
{
    return std::sqrt(square(point - circle.getCentre())) <= double(circle.getRadius()) + GEOM2D_TOLERANCE;
}

bool isInside(const RingSector& sector, Exact point)
{
    return isInside(sector.getOuterCircle(), point) && !isInside(sector.getInnerCircle(), point) &&
           Arc{sector.getCentre(), 0, &sector}.faces(point);
}

bool isInside(const HalfPlane& region, Exact point)
{
    const Exact along(region);
    return cross(along, point - region.getPoint()) < -GEOM2D_TOLERANCE * std::sqrt(square(along));
}

// Counts the sides that a ray from the point towards +x crosses. A side has its lower end but not its upper
// one, so a ray through a corner crosses one side or two, as it should.
bool isInside(std::span<const Point> corners, Exact point)
{
    bool inside = false;
    for (std::size_t i = 0; i < corners.size(); i++)
    {
        const Exact a = corners[i], b = corners[i + 1 < corners.size() ? i + 1 : 0];
        if ((a.y > point.y) != (b.y > point.y) &&
            point.x < a.x + (b.x - a.x) * ((point.y - a.y) / (b.y - a.y)))
            inside = !inside;
    }
    return inside;
}

bool isInside(const Square& square, Exact point)
{
    return isInside(std::span<const Point>(square.getCorners()), point);
}

bool isInside(const Polygon& polygon, Exact point)
{
    return polygon.isValid() && isInside(polygon.getVertices(), point);
}

// Returns nothing for an invalid polygon.
template<class Object>
std::optional<Exact> findBoundaryPoint(const Object& shape)
{
    std::optional<Exact> first;
    forEachPiece(shape,
                 [&](const auto& piece)
                 {
                     if (!first)
                         first = piece.begin();
                 });
    return first;
}

std::span<const Point> cornersOf(const Polygon& polygon)
{
    return polygon.getVertices();
}

std::array<Point, 2> cornersOf(const Segment& segment)
{
    return {segment.getStart(), segment.getEnd()};
}

// How to tell whether a region contains a shape.
enum class Test
{
    never,
    inside,  // the boundaries do not meet, and one point of the shape's boundary lies inside
    corners, // all corners lie inside, which is enough for a circle
    around,  // the boundaries do not meet, and the region does not lie in the square
    circles,
    halfPlanes,
    point
};

// By the shape's class (rows) and the region's, in the order of ShapeRef::Pointer.
constexpr auto kTests = []
{
    using enum Test;
    return std::array<std::array<Test, 5>, 9>{{
        // Square, RingSector, Polygon, Circle, HalfPlane
        {never, around, around, around, around},   // Square
        {inside, inside, inside, inside, inside},  // RingSector
        {inside, inside, inside, corners, inside}, // Polygon
        {inside, inside, inside, circles, inside}, // Circle
        {never, never, never, never, halfPlanes},  // HalfPlane
        {never, never, never, never, inside},      // Ray
        {inside, inside, inside, corners, inside}, // Segment
        {never, never, never, never, inside},      // Line
        {point, point, point, point, point},       // Point
    }};
}();

template<class Area, class Object>
bool contains(const Area& region, const Object& other)
{
    constexpr Test kTest = kTests[kClass<Object>][kClass<Area>];
    const auto meets = [&] { return intersect(region, other, {}) > 0; };
    if constexpr (kTest == Test::inside)
    {
        const auto point = findBoundaryPoint(other);
        return point && isInside(region, *point) && !meets();
    }
    else if constexpr (kTest == Test::corners)
        return std::ranges::all_of(cornersOf(other), [&](Point corner) { return isInside(region, corner); });
    else if constexpr (kTest == Test::around)
    {
        const auto point = findBoundaryPoint(region);
        return point && !isInside(other, *point) && !meets();
    }
    else if constexpr (kTest == Test::circles)
    {
        const double room = double(region.getRadius()) - other.getRadius();
        const double distance = std::sqrt(square(Exact(other.getCentre()) - region.getCentre()));
        return room > (region.getCentre().isEqual(other.getCentre()) ? 0 : distance);
    }
    else if constexpr (kTest == Test::halfPlanes)
        return contains<HalfPlane, Line>(region, other) && region.dot(other) > 0;
    else if constexpr (kTest == Test::point)
        return isInside(region, other);
    return false;
}

} // namespace

unsigned meetPair(ShapeRef first, ShapeRef second, Points points)
{
    return first.visit(
        [&](const auto& one)
        { return second.visit([&](const auto& other) { return intersect(one, other, points); }); });
}

bool containsPair(ShapeRef region, ShapeRef other)
{
    return region.visit(
        [&](const auto& one)
        {
            if constexpr (std::is_base_of_v<Region, std::remove_cvref_t<decltype(one)>>)
                return other.visit([&](const auto& shape) { return contains(one, shape); });
            else
                return false;
        });
}

} // namespace Geom2D
