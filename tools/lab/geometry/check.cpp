#include "lab/geometry/check.h"

#include "lab/geometry/boundary.h"
#include "lab/geometry/classes.h"
#include "lab/geometry/random_shapes.h"

namespace Lab
{

namespace
{

// Boundaries that come as close as this, or cross at an angle so small that they stay so close for longer
// than kLongestContact, may be said to meet or not: a shift by the library's tolerance could change the
// answer.
constexpr double kNear = 2 * GEOM2D_TOLERANCE;
constexpr double kLongestContact = 0.025;
// Beside a corner two crossings may lie so close together that they look like one.
constexpr double kNearCorner = 10 * kNear;
// No more pairs than this share may be left out for that reason.
constexpr double kMostLeftOut = 0.05;

struct Findings
{
    int compared = 0, leftOut = 0, points = 0, contained = 0, wrong = 0;
};

// What is found by following one boundary in steps.
struct Walk
{
    std::vector<Place> crossings; // with the boundary of the other shape
    bool staysInside = true;      // the other shape
};

// Takes steps as long as the distance to the other boundary, so it cannot step over a crossing. Returns
// nothing if the boundaries touch, or nearly do.
std::optional<Walk> walkAlong(const Boundary& path, const Boundary& other)
{
    Walk walk;
    for (const BoundaryPiece& piece : path.pieces)
        for (double walked = 0; walked < piece.length();)
        {
            const Place place = piece.at(walked);
            const double distance = other.distanceTo(place);
            if (distance > kNear)
            {
                walk.staysInside = walk.staysInside && other.isInside && other.isInside(place);
                walked += distance;
                continue;
            }
            const double begin = walked;
            Place nearest = place;
            for (double least = distance, now = distance; now <= kNear;
                 now = other.distanceTo(piece.at(walked)))
            {
                if (now < least)
                {
                    least = now;
                    nearest = piece.at(walked);
                }
                walked += kNear / 8;
                if (walked - begin > kLongestContact)
                    return {};
            }
            if (other.distanceTo(nearest) > kNear / 4)
                return {};
            walk.crossings.push_back(nearest);
        }
    return walk;
}

bool isCornerNear(const Boundary& corners, const Boundary& other)
{
    const double room = std::max({kNearCorner, corners.cornerRoom, other.cornerRoom});
    return std::ranges::any_of(corners.corners,
                               [&](Place corner) { return other.distanceTo(corner) <= room; });
}

std::vector<Place> findPoints(const Geom2D::Shape& shape, Geom2D::ShapeRef other)
{
    std::array<Geom2D::Point, 100> points;
    const unsigned count = shape.intersect(other, points);
    std::vector<Place> places;
    for (const Geom2D::Point& point : std::span(points).first(count))
        places.emplace_back(point.x, point.y);
    return places;
}

// Tells whether each place of the one list lies near one of the other.
bool areAmong(std::span<const Place> places, std::span<const Place> others)
{
    return std::ranges::all_of(places,
                               [&](Place place)
                               {
                                   return std::ranges::any_of(
                                       others, [&](Place other)
                                       { return std::abs(place - other) <= kLongestContact; });
                               });
}

template<class First, class Second>
constexpr bool kCanMeet = !std::is_same_v<First, Geom2D::Square> || !std::is_same_v<Second, Geom2D::Square>;
// Two of these may meet farther away than their boundaries are followed.
template<class Object>
constexpr bool kIsEndless =
    std::is_base_of_v<Geom2D::Direction, Object> && !std::is_same_v<Object, Geom2D::Segment>;
// Region::contains says why squares are left out.
template<class Outer, class Inner>
constexpr bool kCanContain =
    std::is_base_of_v<Geom2D::Region, Outer> && !std::is_same_v<Inner, Geom2D::Square>;

template<class Object>
void printRecord(const Object& shape)
{
    std::array<std::byte, 100> record;
    const std::size_t size = shape.save(record);
    std::printf("wrong with the record");
    for (std::size_t at = std::is_same_v<Object, Geom2D::Polygon> ? 4 : 0; at < size; at += sizeof(float))
    {
        float number;
        std::memcpy(&number, &record[at], sizeof number);
        std::printf(" %.9g", double(number));
    }
    std::printf("\n");
}

template<class First, class Second>
void compare(const First& first, const Second& second, Findings& findings)
{
    const Boundary one = boundaryOf(first), other = boundaryOf(second);
    const std::vector<Place> points = findPoints(first, second), reversed = findPoints(second, first);
    const auto isFar = [](Place point)
    { return kIsEndless<First> && kIsEndless<Second> && std::abs(point) > kLineReach / 2; };
    const std::optional<Walk> walk =
        isCornerNear(one, other) || isCornerNear(other, one) || std::ranges::any_of(points, isFar)
            ? std::nullopt
            : walkAlong(other, one);
    if (!walk)
    {
        findings.leftOut++;
        return;
    }
    const auto isOnBoth = [&](Place point)
    { return std::max(one.distanceTo(point), other.distanceTo(point)) <= kNear; };
    bool good = true;
    if constexpr (kCanMeet<First, Second>)
        good = points.size() == walk->crossings.size() && std::ranges::all_of(points, isOnBoth) &&
               areAmong(walk->crossings, points) && reversed.size() == points.size() &&
               areAmong(points, reversed);
    if constexpr (kCanContain<First, Second>)
    {
        const bool contained = walk->crossings.empty() && walk->staysInside &&
                               (!other.farInside || one.isInside(*other.farInside));
        good = good && first.contains(second) == contained;
        findings.contained += contained;
    }
    findings.compared++;
    findings.points += int(points.size());
    findings.wrong += !good;
    if (!good && findings.wrong == 1)
    {
        printRecord(first);
        printRecord(second);
    }
}

// Whether the shape loads back from its record, contains a place where it should, and lies where its boundary
// is.
template<class Object>
bool isSound(const Object& shape, RandomShapes& random)
{
    std::array<std::byte, 100> record;
    Object loaded;
    const std::size_t size = shape.save(record);
    bool good = size > 0 && loaded.load(std::span(record).first(size)) == size;

    const Boundary boundary = boundaryOf(shape), copy = boundaryOf(loaded);
    const Geom2D::Point point = random.point();
    const Place place(point.x, point.y);
    const bool isClear = boundary.distanceTo(place) > std::max(kNear, boundary.cornerRoom);
    for (const BoundaryPiece& piece : boundary.pieces)
    {
        const Place on = piece.at(piece.length() * double(random.between(0, 1)));
        good = good && copy.distanceTo(on) < kNear;
        if (!piece.isArc() && std::abs(on) < kLineReach / 2)
            good = good && shape.intersect(Geom2D::Point(float(on.real()), float(on.imag()))) > 0;
    }
    if (isClear)
        good = good && shape.intersect(point) == 0;
    if constexpr (std::is_base_of_v<Geom2D::Region, Object>)
        if (isClear)
            good = good && shape.contains(point) == boundary.isInside(place) &&
                   loaded.contains(point) == boundary.isInside(place);
    return good;
}

template<std::size_t kFirst, std::size_t kSecond>
bool checkClasses(int pairs, RandomShapes& random)
{
    ShapeClass<kFirst> first;
    ShapeClass<kSecond> second;
    Findings findings;
    for (int pair = 0; pair < pairs; pair++)
    {
        random.draw(first);
        random.draw(second);
        // Half-planes contain only lines that are parallel to theirs, which chance does not give.
        if constexpr (kFirst >= 4 && kSecond >= 4)
            if (pair % 4 == 0)
                second.setVector(first.getVector());
        compare(first, second, findings);
        if (kFirst != kSecond)
            compare(second, first, findings);
        else if (!isSound(first, random))
        {
            findings.wrong++;
            printRecord(first);
        }
    }
    const double leftOut = double(findings.leftOut) / (findings.leftOut + findings.compared);
    std::printf("%-12s %-12s %8d compared %5.2f %% left out %8d points %7d contained %4d wrong\n",
                kShapeNames[kFirst], kShapeNames[kSecond], findings.compared, leftOut * 100, findings.points,
                findings.contained, findings.wrong);
    return findings.wrong == 0 && leftOut < kMostLeftOut;
}

} // namespace

bool checkGeometry(int pairs, std::uint32_t seed)
{
    RandomShapes random(seed);
    bool good = true;
    forEachShapeClass(
        [&]<std::size_t kFirst>()
        {
            forEachShapeClass(
                [&]<std::size_t kSecond>()
                {
                    if constexpr (kFirst <= kSecond)
                        good &= checkClasses<kFirst, kSecond>(pairs, random);
                });
        });
    return good;
}

} // namespace Lab
