#include "lab/geometry/sheet.h"

#include "lab/drawing/board.h"
#include "lab/geometry/boundary.h"
#include "lab/geometry/classes.h"
#include "lab/geometry/random_shapes.h"

namespace Lab
{

namespace
{

// Fields are squares around an origin of their own, in the shapes' units.
constexpr double kFieldHalf = kFieldReach + 2, kPitch = 2 * kFieldHalf + 1.5;
constexpr double kRowTitle = 22, kColumnTitle = 6;
constexpr int kPixelsPerUnit = 7;

bool isInField(Place place)
{
    return std::max(std::fabs(place.real()), std::fabs(place.imag())) <= kFieldHalf;
}

class Field
{
public:
    Field(Board& board, std::size_t row, std::size_t column)
        : m_board(board), m_origin((double(column) + 0.5) * kPitch, -(double(row) + 0.5) * kPitch)
    {
        const Point corners[] = {at({-kFieldHalf, -kFieldHalf}), at({kFieldHalf, -kFieldHalf}),
                                 at({kFieldHalf, kFieldHalf}), at({-kFieldHalf, kFieldHalf})};
        m_board.fill(corners, kWhite);
    }

    void draw(const Boundary& boundary, Colour colour)
    {
        for (const BoundaryPiece& piece : boundary.pieces)
            draw(piece, colour);
    }

    // Marks the side of the boundary on which a half-plane lies.
    void hatch(const Boundary& boundary, Colour colour)
    {
        const BoundaryPiece& line = boundary.pieces[0];
        const Place along = (line.at(1) - line.at(0)) / std::abs(line.at(1) - line.at(0));
        for (double walked = 0; walked < line.length(); walked += 1)
            if (const Place from = line.at(walked), to = from + along * Place(-0.6, -0.8);
                isInField(from) && isInField(to))
                m_board.line(at(from), at(to), colour, 1);
    }

    void dot(Place place, Colour colour, double radius) { m_board.dot(at(place), colour, radius); }
    void write(std::string_view words)
    {
        m_board.text(at({-kFieldHalf + 0.5, kFieldHalf - 2}), words, kBlack, 12);
    }

private:
    Point at(Place place) const { return {m_origin.real() + place.real(), m_origin.imag() + place.imag()}; }

    // Only what lies in the field.
    void draw(const BoundaryPiece& piece, Colour colour)
    {
        std::vector<Point> seen;
        const auto finish = [&]
        {
            if (seen.size() > 1)
                m_board.curve(seen, colour, 1.8);
            seen.clear();
        };
        constexpr double kStep = 0.1;
        for (double walked = 0; walked < piece.length() + kStep; walked += kStep)
        {
            const Place place = piece.at(std::min(walked, piece.length()));
            if (!isInField(place))
                finish();
            else if (piece.isArc() || seen.size() < 2)
                seen.push_back(at(place));
            else
                seen.back() = at(place);
        }
        finish();
    }

    Board& m_board;
    const Place m_origin;
};

template<class Object>
void drawShape(Field& field, const Object& shape, Colour colour)
{
    field.draw(boundaryOf(shape), colour);
    if constexpr (std::is_same_v<Object, Geom2D::HalfPlane>)
        field.hatch(boundaryOf(shape), colour);
}

// Of lines and rays, the field shows only a part.
bool isInField(const Boundary& boundary)
{
    return std::ranges::all_of(boundary.corners, [](Place corner) { return isInField(corner); }) &&
           std::ranges::all_of(boundary.pieces,
                               [](const BoundaryPiece& piece)
                               {
                                   bool isSeen = true;
                                   for (int eighth = 0; piece.isArc() && eighth < 8; eighth++)
                                       isSeen &= isInField(piece.at(piece.length() * eighth / 8));
                                   return isSeen;
                               });
}

// Of many random pairs, draws the one that shows most: the most points, or below the diagonal one shape in
// the other.
template<std::size_t kFirst, std::size_t kSecond>
void drawPair(Field field, RandomShapes& random)
{
    struct Pair
    {
        ShapeClass<kFirst> first;
        ShapeClass<kSecond> second;
        std::vector<Geom2D::Point> points;
        bool contains = false;
    };
    std::optional<Pair> best;
    for (int tries = 0; tries < 1000; tries++)
    {
        Pair pair;
        random.draw(pair.first);
        random.draw(pair.second);
        pair.points.resize(pair.first.intersect(pair.second));
        pair.first.intersect(pair.second, pair.points);
        if constexpr (kFirst > kSecond && kSecond > 0 &&
                      std::is_base_of_v<Geom2D::Region, ShapeClass<kFirst>>)
            pair.contains = pair.first.contains(pair.second);
        const auto merit = [](const Pair& some) { return std::pair(some.contains, some.points.size()); };
        if ((!best || merit(pair) > merit(*best)) && isInField(boundaryOf(pair.first)) &&
            isInField(boundaryOf(pair.second)) &&
            std::ranges::all_of(pair.points,
                                [](const auto& point) {
                                    return isInField({point.x, point.y});
                                }))
            best = pair;
    }
    drawShape(field, best->first, kBlue);
    drawShape(field, best->second, kOrange);
    for (const Geom2D::Point& point : best->points)
        field.dot({point.x, point.y}, kRed, 3.5);
    field.write(best->contains ? "contains" : std::to_string(best->points.size()));
}

// Shows which points of a grid a region contains. Takes the one of several that divides the grid most evenly.
template<std::size_t kRegion>
void drawInside(Field field, RandomShapes& random)
{
    std::vector<Geom2D::Point> grid;
    for (float x = -kFieldReach; x <= kFieldReach; x++)
        for (float y = -kFieldReach; y <= kFieldReach; y++)
            grid.emplace_back(x, y);
    ShapeClass<kRegion> best, region;
    std::ptrdiff_t most = -1;
    for (int i = 0; i < 20; i++)
    {
        random.draw(region);
        const auto inside =
            std::ranges::count_if(grid, [&](const auto& point) { return region.contains(point); });
        if (const auto divided = std::min(inside, std::ssize(grid) - inside); divided > most)
        {
            most = divided;
            best = region;
        }
    }
    drawShape(field, best, kBlue);
    for (const Geom2D::Point& point : grid)
        field.dot({point.x, point.y}, best.contains(point) ? kGreen : kGrey, best.contains(point) ? 2 : 0.8);
}

} // namespace

bool drawGeometrySheet(const std::string& file, std::uint32_t seed)
{
    const Area area{-kRowTitle, kColumnTitle, kPitch * double(kShapeClasses + 1),
                    -kPitch * double(kShapeClasses)};
    Board board(int((area.right - area.left) * kPixelsPerUnit), area, {235, 235, 235});
    RandomShapes random(seed);
    const auto titleColumn = [&](std::size_t column, std::string_view title, Colour colour) {
        board.text({(double(column) + 0.5) * kPitch, 2}, title, colour, 15, Align::centre);
    };
    forEachShapeClass(
        [&]<std::size_t kRow>()
        {
            titleColumn(kRow, kShapeNames[kRow], kOrange);
            board.text({-2, -(kRow + 0.5) * kPitch}, kShapeNames[kRow], kBlue, 15, Align::right);
            forEachShapeClass([&]<std::size_t kColumn>()
                              { drawPair<kRow, kColumn>(Field(board, kRow, kColumn), random); });
            if constexpr (std::is_base_of_v<Geom2D::Region, ShapeClass<kRow>>)
                drawInside<kRow>(Field(board, kRow, kShapeClasses), random);
        });
    titleColumn(kShapeClasses, "points inside", kGreen);
    return board.save(file);
}

} // namespace Lab
