// The random pairs of lab geometry --check test the bulk of this library. Here are the cases that chance does
// not find: exact hits, parallels, full pools and damaged records.
#include "geom2d/shapes.h"

#include <gtest/gtest.h>

using namespace Geom2D;

namespace Geom2D
{

// For the messages of failed tests.
static void PrintTo(const Point& point, std::ostream* stream)
{
    *stream << '(' << point.x << ", " << point.y << ')';
}

} // namespace Geom2D

static Angle turns(float value)
{
    return {value, ANGLE_TURNS};
}

// Each coordinate is compared by itself. A NaN is near nothing, so a broken result cannot pass.
static bool areNear(Point a, Point b)
{
    return std::fabs(a.x - b.x) < 1e-5f && std::fabs(a.y - b.y) < 1e-5f;
}

// Collects the points in which two shapes meet. It asks twice, with room for ten points and with
// none, and both must give the same count, as callers may use the second form just to count. The
// list is then cut to the points found.
static std::vector<Point> meet(const Shape& shape, ShapeRef other)
{
    std::vector<Point> points(10);
    const unsigned count = shape.intersect(other, points);
    EXPECT_EQ(shape.intersect(other), count);
    points.resize(count);
    return points;
}

// The order of these definitions matters: objects in one source are set up from top to bottom, and
// kAxis needs kRight.
static const Vector kRight(1, 0), kUp(0, 1);
static const Line kAxis({0, 0}, kRight);
// Without arguments a circle has its centre at the origin and a radius of 1.
static const Circle kCircle, kSmallCircle({1, 1}, 0.5f);
// The default square reaches from 0,0 to 1,1. The constructor takes the centre and half the side,
// so a square made with 1 has an area of 4.
static const Square kSquare;
// A quarter of the unit disc, between the directions right and up, with no hole.
static const RingSector kQuarter;
static const Polygon kField(std::array{Point(0, 0), Point(4, 0), Point(4, 4), Point(0, 4)});
// The corners of kField in an order that makes two sides cross at 2,2. Such a polygon is invalid:
// it meets nothing, contains nothing and has no area.
static const Polygon kBowTie(std::array{Point(0, 0), Point(4, 4), Point(4, 0), Point(0, 4)});
// The arms reach from 0 to 2 and from 4 to 6 in x, with a gap above y = 2 between them. It is
// valid but not convex.
static const Polygon kHorseshoe(std::array{Point(0, 0), Point(6, 0), Point(6, 4), Point(4, 4), Point(4, 2),
                                           Point(2, 2), Point(2, 4), Point(0, 4)});

TEST(Shapes, meetInTheExpectedPoints)
{
    const Segment floor({0, 0}, {2, 0});
    // The height at which the unit circle has x = 0.5, about 0.866. Two unit circles whose centres
    // are 1 apart cross there, and by symmetry it is also the x at y = 0.5.
    const float root = std::sqrt(0.75f);
    // Shapes with endless common points still give a single one: the same line gives the origin of
    // the first, 3,0, and the same circle gives 1,0. A corner of a polygon comes twice, once for
    // each side that ends there. Lengths of directions must not matter, hence the very short and
    // very long ones: a long direction must not make a point beside the line count as on it.
    const struct
    {
        const char* what;
        std::vector<Point> found, expected;
    } kCases[] = {
        {"lines", meet(kAxis, Line({1, 0}, kUp)), {{1, 0}}},
        {"lines off the origin", meet(Line({0, 1}, kRight), Line({1, 0}, kUp)), {{1, 1}}},
        {"the same line", meet(Line({3, 0}, kRight), kAxis), {{3, 0}}},
        {"parallel lines", meet(kAxis, Line({0, 1}, kRight)), {}},
        {"lines with short directions", meet(kAxis, Line({5, 0}, Vector(0, 0.0001f))), {{5, 0}}},
        {"a line and the half-plane's boundary",
         meet(kAxis, HalfPlane({2, 5}, kUp, HalfPlane::Side::right)),
         {{2, 0}}},
        {"segments", meet(floor, Segment({1, -1}, {1, 1})), {{1, 0}}},
        {"segments end to end", meet(Segment(), Segment({1, 0}, {1, 1})), {{1, 0}}},
        {"segments that overlap", meet(floor, Segment({1, 0}, {3, 0})), {{0, 0}}},
        {"segments in a row", meet(Segment(), Segment({2, 0}, {3, 0})), {}},
        {"a line beyond a segment", meet(Line({5, 0}, kUp), floor), {}},
        {"a line and a long segment that ends before it",
         meet(Line({-1, 0}, kRight), Segment({10000, 10000}, {1, 1})),
         {}},
        {"rays that overlap", meet(Ray({0, 0}, kRight), Ray({3, 0}, kRight)), {{3, 0}}},
        {"rays towards each other", meet(Ray({0, 0}, kRight), Ray({3, 0}, Vector(-1, 0))), {{0, 0}}},
        {"rays away from each other", meet(Ray({0, 0}, Vector(-1, 0)), Ray({3, 0}, kRight)), {}},
        {"a segment on a ray", meet(Segment({-1, 0}, {2, 0}), Ray({0, 0}, kRight)), {{0, 0}}},
        {"a segment behind a ray", meet(Segment({-3, 0}, {-1, 0}), Ray({0, 0}, kRight)), {}},
        {"a circle and a line", meet(kAxis, kCircle), {{-1, 0}, {1, 0}}},
        {"a circle and its tangent", meet(Line({0, 1}, kRight), kCircle), {{0, 1}}},
        {"a circle and a ray from its centre", meet(Ray({0, 0}, kRight), kCircle), {{1, 0}}},
        {"a circle and a ray that touches it", meet(Ray({2, 1}, Vector(-1, 0)), kCircle), {{0, 1}}},
        {"a circle and a segment inside", meet(Segment({0, 0}, {0.5f, 0}), kCircle), {}},
        {"circles", meet(kCircle, Circle({1, 0}, 1)), {{0.5f, -root}, {0.5f, root}}},
        {"circles with one centre", meet(kCircle, Circle({0, 0}, 2)), {}},
        {"circles that touch", meet(kCircle, Circle({0, 3}, 2)), {{0, 1}}},
        {"the same circle", meet(kCircle, Circle()), {{1, 0}}},
        {"a ring sector and a segment",
         meet(kQuarter, Segment({-2, 0.5f}, {2, 0.5f})),
         {{0, 0.5f}, {root, 0.5f}}},
        {"a polygon and a segment", meet(kField, Segment({-1, 2}, {5, 2})), {{4, 2}, {0, 2}}},
        {"an invalid polygon", meet(kBowTie, kAxis), {}},
        {"a square and a circle", meet(kSquare, kSmallCircle), {{1, 0.5f}, {0.5f, 1}}},
        {"squares", meet(kSquare, Square({1, 1}, 0.5f, {})), {}},
        {"a circle and a point on it", meet(kCircle, Point(1, 0)), {{1, 0}}},
        {"a circle and a point near it", meet(kCircle, Point(0.9999f, 0)), {}},
        {"a polygon and a corner", meet(kField, Point(4, 4)), {{4, 4}, {4, 4}}},
        {"a ring sector and a corner", meet(kQuarter, Point(1, 0)), {{1, 0}}},
        {"a line and a point", meet(Line({0, 0}, Vector(1, 1)), Point(2, 2)), {{2, 2}}},
        {"a line and a point beside it", meet(Line({0, 0}, Vector(1, 1)), Point(2, 2.001f)), {}},
        {"a long line and a point beside it", meet(Line({0, 0}, Vector(10000, 10000)), Point(1, 0)), {}},
        {"an upright line and a point", meet(Line({0, 0}, kUp), Point(0, 5)), {{0, 5}}},
        {"a ray and its origin", meet(Ray({0, 0}, kRight), Point(0, 0)), {{0, 0}}},
        {"a ray and a point behind it", meet(Ray({0, 0}, kRight), Point(-1, 0)), {}},
        {"a segment and its end", meet(floor, Point(2, 0)), {{2, 0}}},
        {"a segment and a point beyond it", meet(floor, Point(2.5f, 0)), {}},
    };
    // Number and order of the points must agree too, not only the places.
    for (const auto& [what, found, expected] : kCases)
        EXPECT_TRUE(std::ranges::equal(found, expected, areNear))
            << what << ": " << testing::PrintToString(found);

    // With too little room the rest is only counted; a point is written even if it does not lie on the shape.
    std::array<Point, 2> room{Point(7, 7), Point(7, 7)};
    // There is room for one point: the count is still 2, and the second entry keeps its sevens.
    EXPECT_EQ(kCircle.intersect(kAxis, std::span(room).first(1)), 2u);
    EXPECT_TRUE(room[0].isIdentical({-1, 0}) && room[1].isIdentical({7, 7}));
    EXPECT_EQ(floor.intersect(Point(2.5f, 0), room), 0u);
    EXPECT_TRUE(room[0].isIdentical({2.5f, 0}));
}

TEST(Shapes, containWhatLiesInside)
{
    // The ring has a hole of radius 0.5. The bow starts at 0.9 turns and ends at 0.1, so it runs
    // through the direction 0, where a plain comparison of start and end would fail.
    const RingSector ring({0, 0}, turns(0), turns(0.25f), 0.5f, 1),
        bow({0, 0}, turns(0.9f), turns(0.1f), 0, 1);
    // Seen along the direction to the right, the right side is below.
    const HalfPlane below({0, 0}, kRight, HalfPlane::Side::right);
    // Turned by an eighth, it stands on a corner.
    const Square diamond({0, 0}, 1, turns(0.125f));
    // Boundaries differ by shape: a circle includes its own, a ring sector includes its outer arc
    // and straight edges but not the inner arc, and a half-plane leaves its line out. Corners
    // alone do not decide. The polygon across the hole has all three between the radii 1 and 5,
    // yet its lower side passes the centre at 0.5. The segment between the arms starts and ends
    // inside the horseshoe but crosses the gap from x = 2 to 4.
    const struct
    {
        const char* what;
        bool found, expected;
    } kCases[] = {
        {"a circle its boundary", kCircle.contains(Point(1, 0)), true},
        {"a circle a point outside", kCircle.contains(Point(1.001f, 0)), false},
        {"a circle a smaller one", Circle({0, 0}, 2).contains(kCircle), true},
        {"a circle a larger one", kCircle.contains(Circle({0, 0}, 2)), false},
        {"a circle a ray", kCircle.contains(Ray()), false},
        {"a circle a square far away", Circle({10, 10}, 1).contains(kSquare), true},
        {"a square a circle far away", kSquare.contains(Circle({10, 10}, 1)), false},
        {"a square a circle around it", kSquare.contains(Circle({0.5f, 0.5f}, 10)), false},
        {"a square a circle across it", kSquare.contains(kSmallCircle), false},
        {"a square a square", Square({0, 0}, 5, {}).contains(kSquare), false},
        {"a sector a point inside", kQuarter.contains(Point(0.5f, 0.5f)), true},
        {"a sector a point behind it", kQuarter.contains(Point(-0.5f, -0.5f)), false},
        {"a sector through the zero direction", bow.contains(Point(0.5f, 0)), true},
        {"a ring sector its centre", ring.contains(Point(0, 0)), false},
        {"a ring sector its inner arc", ring.contains(Point(0.5f, 0)), false},
        {"a ring sector its outer arc", ring.contains(Point(1, 0)), true},
        {"a ring sector a point on its edge", ring.contains(Point(0.75f, 0)), true},
        {"a ring sector a polygon across its hole",
         RingSector({0, 0}, turns(0), turns(0.5f), 1, 5)
             .contains(Polygon(std::array{Point(-3, 0.5f), Point(3, 0.5f), Point(0, 4)})),
         false},
        {"a polygon a point inside", kField.contains(Point(2, 2)), true},
        {"a polygon a point outside", kField.contains(Point(5, 2)), false},
        {"an invalid polygon a point", kBowTie.contains(Point(1, 2)), false},
        {"a polygon a segment between its arms", kHorseshoe.contains(Segment({1, 3}, {5, 3})), false},
        {"a polygon a segment in its arm", kHorseshoe.contains(Segment({1, 3}, {1, 1})), true},
        {"a square on its corner its centre", diamond.contains(Point(0, 0)), true},
        {"a half-plane a point to the right", below.contains(Point(0, -1)), true},
        {"a half-plane a point to the left", below.contains(Point(0, 1)), false},
        {"a half-plane its boundary", below.contains(Point(5, 0)), false},
        {"a half-plane one within", below.contains(HalfPlane({0, -1}, kRight, HalfPlane::Side::right)), true},
        {"a half-plane an opposite one", below.contains(HalfPlane({0, -1}, kRight, HalfPlane::Side::left)),
         false},
        {"a half-plane an invalid polygon",
         HalfPlane({0, -1}, kRight, HalfPlane::Side::left).contains(kBowTie), false},
    };
    for (const auto& [what, found, expected] : kCases)
        EXPECT_EQ(found, expected) << what;
}

TEST(Shapes, knowTheirAreaAndCentroid)
{
    // Half a turn in radians is pi, so the formulas below read as usual: half / 4 is a quarter of
    // the unit disc.
    const float half = GEOM2D_turnsToRadians(0.5f);
    // The same corners the other way round. The area must come out positive for both directions.
    const Polygon clockwise(std::array{Point(0, 4), Point(4, 4), Point(4, 0), Point(0, 0)});
    const Square turned({3, 4}, 1, turns(0.1f));
    // The ring's area is the quarter disc less a quarter of itself, hence 0.75. Its centroid is
    // that of the disc, 4 / (3 pi), times (1 - 0.125) / (1 - 0.25), which makes 7 / (4.5 pi). The
    // half disc runs from 0.5 turns to 0, so it hangs down and its centroid lies 4 / pi below the
    // centre.
    const RingSector ring({0, 0}, turns(0), turns(0.25f), 0.5f, 1),
        halfDisc({5, 5}, turns(0.5f), turns(0), 0, 3);
    const struct
    {
        // A reference, so that each case calls the functions of its own kind of shape. The shapes
        // have names and outlive the table.
        const Area& shape;
        float area;
        Point centroid;
    } kCases[] = {
        {kField, 16, {2, 2}},
        {clockwise, 16, {2, 2}},
        {kBowTie, 0, {0, 0}},
        {kCircle, half, {0, 0}},
        {kSquare, 1, {0.5f, 0.5f}},
        {turned, 4, {3, 4}},
        {kQuarter, half / 4, {4 / (3 * half), 4 / (3 * half)}},
        {ring, half / 4 * 0.75f, {7 / (4.5f * half), 7 / (4.5f * half)}},
        {halfDisc, half * 4.5f, {5, 5 - 4 / half}},
    };
    for (const auto& [shape, area, centroid] : kCases)
    {
        EXPECT_NEAR(shape.getArea(), area, 1e-5f);
        EXPECT_TRUE(areNear(shape.getCentroid(), centroid)) << testing::PrintToString(shape.getCentroid());
    }
}

TEST(Shapes, polygonsKeepToTenVertices)
{
    const auto decagon = Polygon::makeRegular({1, 2}, 3, 10, turns(0.05f));
    // An assertion, because the pointer is used below.
    ASSERT_TRUE(decagon);
    EXPECT_TRUE(decagon->isValid() && decagon->isConvex());
    // With ten vertices there is no room for another, and the last index is 9. None of the four
    // calls may succeed.
    EXPECT_FALSE(decagon->appendVertex({}) || decagon->insertVertex(0, {}) || decagon->setVertex(10, {}) ||
                 decagon->removeVertex(10));
    EXPECT_EQ(Polygon::makeRegular({}, 1, 11, {}), nullptr);

    Polygon polygon = kField;
    EXPECT_NEAR(polygon.getTurnAngle(0).getTurns(), 0.25f, 1e-6f);
    // The new vertex lies between 0,0 and 4,0 and dents that side up to the middle, so the polygon
    // stays valid but is no longer convex. The calls in these lines change the polygon one after
    // the other, and their order matters.
    EXPECT_TRUE(polygon.insertVertex(1, {2, 2}) && polygon.isValid() && !polygon.isConvex());
    // At 2,5 the dent goes through the top side at y = 4. setVertex() still returns true: it
    // reports that the vertex exists, not that the result is valid.
    EXPECT_TRUE(polygon.setVertex(1, {2, 5}) && !polygon.isValid());
    EXPECT_TRUE(polygon.removeVertex(1) && polygon.isEqual(kField) && polygon.isValid());
    polygon.setVertex(0, {std::numeric_limits<float>::quiet_NaN(), 0});
    EXPECT_FALSE(polygon.isValid());

    // The half-planes leave the strip from x = 0 to 3 below y = 2, which is open at the bottom.
    // Only neighbouring lines that cross give a corner, so there are two, 0,2 and 3,2.
    const HalfPlane sides[] = {{{0, 0}, kUp, HalfPlane::Side::right},
                               {{0, 2}, kRight, HalfPlane::Side::right},
                               {{3, 0}, kUp, HalfPlane::Side::left}};
    EXPECT_TRUE(Polygon(sides).isEqual(Polygon(std::array{Point(0, 2), Point(3, 2)})));
}

TEST(Shapes, moveAndTurn)
{
    Point point(1, 0);
    point.rotate({1, 1}, turns(0.5f));
    EXPECT_TRUE(areNear(point, {1, 2}));
    // More than a full turn counts like the rest of it: 1.25 turns act as a quarter.
    point.rotate({0, 0}, turns(1.25f));
    EXPECT_TRUE(areNear(point, {-2, 1}));
    Segment segment({1, 0}, {3, 0});
    segment.translate(0, 1);
    segment.rotate({0, 0}, turns(0.25f));
    EXPECT_TRUE(segment.isSameAs({-1, 1}, {-1, 3}));
    EXPECT_NEAR(segment.getAngle().getTurns(), 0.25f, 1e-6f);
    // The start stays where it is and only the end moves, from -1,3 to -1,6.
    segment.setLength(5);
    EXPECT_TRUE(segment.isSameAs({-1, 1}, {-1, 6}));
    RingSector sector;
    sector.rotate({1, 0}, turns(0.5f));
    // The outer end of the default sector is 0,1, and half a turn about 1,0 takes it to 2,-1.
    EXPECT_TRUE(areNear(sector.getCorner(RingSector::Corner::endOuter), {2, -1}));
    // The first two points give the boundary, the third says which side is meant.
    const HalfPlane above({0, 0}, Point(1, 0), Point(0, 1));
    EXPECT_TRUE(above.isSameAs({5, 0}, Vector(-1, 0)) && above.contains(Point(0, 1)));
}

TEST(Shapes, anglesStayWithinATurn)
{
    // The tolerance is a thousand times the epsilon of a float, and a difference of exactly that
    // still counts as equal.
    EXPECT_TRUE(GEOM2D_isEqual(0, 1.1920929e-4f));
    EXPECT_FALSE(GEOM2D_isEqual(0, 1.2e-4f));
    // Negative values are brought up, -90 degrees to 0.75, but 2.5 turns are kept as given. Sums
    // and differences come back into one turn: 0.1 - 0.9 gives 0.2 and 0.9 + 0.2 gives 0.1.
    // angleTo() measures anticlockwise, so from right to down it is 0.75 and back 0.25.
    const struct
    {
        Angle found;
        float expected;
    } kCases[] = {
        {{-90, ANGLE_DEGREES}, 0.75f},
        {turns(-1), 1},
        {turns(2.5f), 2.5f},
        {turns(0.9f).subtract(turns(0.1f)), 0.8f},
        {turns(0.1f).subtract(turns(0.9f)), 0.2f},
        {turns(0.9f).add(turns(0.2f)), 0.1f},
        {turns(0.75f).opposite(), 0.25f},
        {Angle(Point(-1, 0)), 0.5f},
        {Angle(Point(0, -1)), 0.75f},
        {Angle(Point(1, -1e-12f)), 0}, // a tiny negative angle is normalised to 0, not to 1 turn
        {kRight.angleTo(Vector(0, -1)), 0.75f},
        {Vector(0, -1).angleTo(kRight), 0.25f},
    };
    for (const auto& [found, expected] : kCases)
        EXPECT_NEAR(found.getTurns(), expected, 1e-6f);
    // The two lie on either side of the zero direction. Their numbers differ by almost 1, but the
    // way around is only 0.00008 turns.
    EXPECT_TRUE(turns(0.99995f).isEqual(turns(0.00003f)));
    EXPECT_FALSE(turns(0.3f).isEqual(turns(0.7f)));
    EXPECT_TRUE(turns(0.95f).isBetween(turns(0.9f), turns(0.1f)));
    EXPECT_TRUE(turns(0.05f).isBetween(turns(0.9f), turns(0.1f)));
    EXPECT_FALSE(turns(0.5f).isBetween(turns(0.9f), turns(0.1f)));
    // Equal limits mean that one direction, not the full turn.
    EXPECT_TRUE(turns(0.25f).isBetween(turns(0.25f), turns(0.25f)));
    EXPECT_FALSE(turns(0.3f).isBetween(turns(0.25f), turns(0.25f)));

    Angle negative;
    // The sector reaches from 45 degrees below the axis to 45 above. The point lies about 22
    // degrees below, so the negative start must be understood as one just before 0.
    negative.setFromDegrees(-45);
    EXPECT_TRUE(RingSector({}, negative, turns(0.125f), 0, 1).contains(Point(0.5f, -0.2f)));
}

TEST(Shapes, directionsAreParallelWhateverTheirLength)
{
    // Opposite directions are parallel too. A direction of no length is parallel to any real one
    // here, but not to another without length.
    const struct
    {
        Vector a, b;
        bool parallel;
    } kCases[] = {
        {{1, 0}, {-2, 0}, true}, {{1, 1}, {2, 2}, true},  {{1, 0}, {0, 1}, false},
        {{0, 0}, {1, 0}, true},  {{0, 0}, {0, 0}, false}, {{1, 0}, {10000, 10000}, false},
    };
    // Both ways round, since the answer must not depend on which vector is asked.
    for (const auto& [a, b, parallel] : kCases)
        EXPECT_TRUE(a.isParallel(b) == parallel && b.isParallel(a) == parallel) << b.dx << ' ' << b.dy;
    Vector vector(3, 4), none(0, 0);
    vector.normalise();
    // A vector without length cannot be divided by it, so it becomes 1,0.
    none.normalise();
    EXPECT_TRUE(areNear({vector.dx, vector.dy}, {0.6f, 0.8f}) && areNear({none.dx, none.dy}, {1, 0}));
}

TEST(Shapes, refuseDamagedRecords)
{
    // Enough for the largest polygon: 4 bytes for the count and 8 for each of ten vertices.
    std::array<std::byte, 84> room{};
    EXPECT_EQ(Point(3, 4).save(room), 8u);
    Point point;
    EXPECT_EQ(point.load(room), 8u);
    EXPECT_TRUE(point.isIdentical({3, 4}));
    EXPECT_EQ(Point().save(std::span(room).first(7)), 0u);
    // One byte too few. 0 is the answer for failure both in saving and in loading.
    EXPECT_EQ(point.load(std::span(room).first(7)), 0u);

    EXPECT_EQ(kField.save(std::span(room).first(35)), 0u);
    ASSERT_EQ(kField.save(room), 36u);
    // A polygon unlike the saved one, so that the last line can tell whether a failed load changed
    // anything.
    Polygon polygon = kHorseshoe;
    EXPECT_EQ(polygon.load(std::span(room).first(35)), 0u);
    const float none = std::numeric_limits<float>::quiet_NaN();
    // Byte 12 comes after the count and the first vertex, so the second vertex gets a NaN as its
    // x.
    std::memcpy(&room[12], &none, sizeof none);
    EXPECT_EQ(polygon.load(room), 0u);
    // The count becomes 11, one more than a polygon can have, and the rest is 0.
    room = {std::byte(11)};
    EXPECT_EQ(polygon.load(room), 0u);
    EXPECT_TRUE(polygon.isEqual(kHorseshoe));
}

TEST(Shapes, comeFromPools)
{
    std::vector<std::unique_ptr<Point>> points;
    // Takes points until the pool is empty, which shows as a null pointer. The count of 40 is
    // right only if no other point from the pool is still alive.
    while (auto point = GEOM2D_create<Point>(1.0f, 2.0f))
        points.push_back(std::move(point));
    ASSERT_EQ(points.size(), 40u);
    const Point* third = points[3].get();
    points[3].reset();
    // The pool was full except for the place just given back, so the new point must get the same
    // address.
    EXPECT_EQ((points[3] = GEOM2D_create<Point>(kField.getCentroid())).get(), third);
    EXPECT_TRUE(third->isIdentical({2, 2}));

    // Half-planes are lines, but have a pool of their own.
    std::array<std::unique_ptr<Line>, 6> planes;
    for (auto& plane : planes)
        plane = GEOM2D_create<HalfPlane>();
    // Five half-planes fit and the sixth is refused. A line can still be had, which shows that the
    // empty pool is not shared.
    EXPECT_TRUE(planes[4] && !planes[5] && GEOM2D_create<Line>());
}
