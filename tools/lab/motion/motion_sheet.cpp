/*
 * Draws motions in rows on one board: bodies from the side and from the front, and at the right
 * the way from above. The constructor fixes the height for a number of rows, and m_row moves down
 * with each addRow or skipRows, so the order of calls is the order on the sheet. addRow gives
 * drawBody a View for each direction, which turns a point in metres into a place on the board and
 * a nearness; from that nearness come the order of painting and the shade.
 */
#include "lab/motion/motion_sheet.h"

#include <algorithm>
#include <cmath>

namespace Lab
{

static constexpr double kScale = 78, kWidth = 1320, kPath = 190, kHeight = 196, kRow = 2 * kHeight + 26;
static constexpr Colour kLeftLimb{40, 90, 190}, kRightLimb{205, 70, 50}, kTrunk{70, 70, 78},
    kSkin{214, 170, 130};

// Where a point stands on the sheet, and how near it is.
struct Seen
{
    Point at;
    // In metres from the root towards the viewer; negative is behind it.
    double near;
};
using View = std::function<Seen(Vector3)>;

static Colour shaded(Colour colour, double near)
{
    // At the root's depth a colour goes a quarter of the way to white. From about 0.28 m nearer it
    // is full, and from 0.28 m farther it stays half way to white.
    const double light = std::clamp(0.25 - near * 0.9, 0.0, 0.5); // what is far away is paler
    const auto mix = [&](std::uint8_t c) { return std::uint8_t(c + (255 - c) * light); };
    return {mix(colour.red), mix(colour.green), mix(colour.blue)};
}

// One that lies or flies far away would stand among the neighbours.
static bool hasBall(const BodyShot& shot)
{
    return shot.ball && std::hypot(shot.ball->x - shot.root.x, shot.ball->z - shot.root.z) < 1.5f;
}

static void drawBody(Board& board, const BodyShot& body, const View& view)
{
    struct Limb
    {
        std::vector<Vector3> joints;
        double width;
        Colour colour;
    };
    const auto& j = body.joints;
    std::vector<Limb> limbs;
    limbs.push_back({{j[0], j[1], j[2], j[3], j[4]}, 0.20, kTrunk});
    limbs.push_back({{j[7], j[13]}, 0.13, kTrunk});
    limbs.push_back({{j[18], j[22]}, 0.15, kTrunk});
    limbs.push_back({{j[4], j[5]}, 0.09, kSkin});
    limbs.push_back({{body.nose, body.nose}, 0.045, kTrunk});
    for (const int side : {0, 1})
    {
        const Colour colour = side == 0 ? kLeftLimb : kRightLimb;
        // The right side repeats the left's joints further on: arms begin at 7 and 13, legs at 18
        // and 22.
        const int a = 6 * side, l = 4 * side;
        limbs.push_back({{j[7 + a], j[9 + a]}, 0.085, colour});
        limbs.push_back({{j[9 + a], j[11 + a]}, 0.065, colour});
        for (const auto& [knuckle, middle, tip] : body.fingers[side])
            limbs.push_back({{j[11 + a], knuckle, middle, tip}, 0.035, kSkin});
        limbs.push_back({{j[18 + l], j[19 + l]}, 0.135, colour});
        limbs.push_back({{j[19 + l], j[20 + l]}, 0.095, colour});
        limbs.push_back({{body.heels[side], j[21 + l], body.toeTips[side]}, 0.05, colour});
        limbs.push_back({{j[20 + l], j[21 + l]}, 0.07, colour});
        limbs.push_back({{j[20 + l], body.heels[side]}, 0.07, colour});
    }
    // The sum of both ends, so twice the mean: the head's nearness is doubled to compare with it,
    // and the shade takes half.
    const auto nearness = [&](const Limb& limb)
    { return view(limb.joints.front()).near + view(limb.joints.back()).near; };
    // The farthest limb is painted first and nearer ones cover it; equal ones keep the order in
    // which they were added.
    std::ranges::stable_sort(limbs, {}, nearness);
    bool headDrawn = false;
    const Seen head = view(j[5] + (body.crown - j[5]) * 0.5f);
    for (const Limb& limb : limbs)
    {
        // The head goes in before the first limb whose mean is over 0.05 m nearer than the head's
        // centre. If there is none, it is painted after the loop.
        if (!headDrawn && nearness(limb) > 2 * head.near + 0.1)
        {
            board.disc(head.at, 0.105 * kScale, shaded(kSkin, head.near));
            headDrawn = true;
        }
        std::vector<Point> line;
        for (const Vector3 joint : limb.joints)
            line.push_back(view(joint).at);
        const Colour colour = shaded(limb.colour, nearness(limb) / 2);
        board.curve(line, colour, limb.width * kScale);
        for (const Point point : line)
            board.disc(point, limb.width * kScale / 2, colour);
    }
    if (!headDrawn)
        board.disc(head.at, 0.105 * kScale, shaded(kSkin, head.near));
    if (hasBall(body))
    {
        const Seen ball = view(*body.ball);
        board.disc(ball.at, 0.11 * kScale, kWhite);
        board.circle(ball.at, 0.11 * kScale, kBlack, 2);
    }
}

MotionSheet::MotionSheet(int columns, int rows)
    : m_board(int(kWidth + kPath + 20), int(rows * kRow + 10)), m_columns(columns)
{
}

// Two rows skipped at the start give the area from 0 down to 826: twice 418, less a gap of 10.
Area MotionSheet::skipRows(int rows)
{
    m_row += rows;
    return {0, (m_row - rows) * kRow, kWidth + kPath, m_row * kRow - 10};
}

void MotionSheet::addRow(std::string_view title, std::span<const BodyShot> shots,
                         std::span<const Vector3> path)
{
    const double top = m_row++ * kRow, sideGround = top + 20 + kHeight - 12,
                 frontGround = sideGround + kHeight;
    m_board.text({8, top + 15}, title, kBlack, 13);
    const double end = kWidth;
    m_board.line({0, sideGround}, {end, sideGround}, kGrey, 1);
    m_board.line({0, frontGround}, {end, frontGround}, kGrey, 1);
    // Shots beyond the columns get no body, but still count in the way from above.
    for (std::size_t i = 0; i < shots.size() && int(i) < m_columns; ++i)
    {
        const BodyShot& shot = shots[i];
        const double middle = (double(i) + 0.5) * kWidth / m_columns;
        // Seen from his right, so a smaller x is nearer. The root's height is not taken off, so a
        // jump shows above the ground line.
        drawBody(m_board, shot,
                 [&](Vector3 p) -> Seen {
                     return {{middle + (p.z - shot.root.z) * kScale, sideGround - p.y * kScale},
                             -(p.x - shot.root.x)};
                 });
        // He faces the viewer, so his left is on the right of the picture.
        drawBody(m_board, shot,
                 [&](Vector3 p) -> Seen {
                     return {{middle + (p.x - shot.root.x) * kScale, frontGround - p.y * kScale},
                             p.z - shot.root.z};
                 });
        m_board.text({middle, sideGround + 12}, std::to_string(int(shot.time)), kGrey, 11, Align::centre);
    }

    // The way from above: ahead is up, left is left.
    double low = -0.5, high = 0.5, left = -0.5, right = 0.5;
    std::vector<Vector3> places(path.begin(), path.end());
    for (const BodyShot& shot : shots)
    {
        places.insert(places.end(), shot.heels.begin(), shot.heels.end());
        if (hasBall(shot))
            places.push_back(*shot.ball);
    }
    for (const Vector3 p : places)
    {
        low = std::min<double>(low, p.z);
        high = std::max<double>(high, p.z);
        left = std::min<double>(left, -p.x);
        right = std::max<double>(right, -p.x);
    }
    // One scale for both directions keeps the way's shape. The bounds span at least a metre each
    // way, so even an empty path cannot divide by zero. A way to 4 m ahead, no wider than that
    // metre, gives 358 / 4.5, about 79.6 pixels a metre.
    const double scale = std::min((kPath - 20) / (right - left), (2 * kHeight - 34) / (high - low));
    const auto above = [&](Vector3 p) {
        return Point{end + 10 + (-p.x - left) * scale, top + 34 + (high - p.z) * scale};
    };
    std::vector<Point> line;
    for (const Vector3 p : path)
        line.push_back(above(p));
    m_board.curve(line, kBlack, 2);
    for (const BodyShot& shot : shots)
    {
        for (const int side : {0, 1})
            m_board.line(above(shot.heels[side]), above(shot.toeTips[side]),
                         side == 0 ? kLeftLimb : kRightLimb, 3);
        m_board.dot(above(shot.root), kBlack, 3);
        if (hasBall(shot))
            m_board.circle(above(*shot.ball), 0.11 * scale, kGreen, 2);
    }
    m_board.text({end + 10, top + 15}, std::to_string(int(std::lround((high - low) * 100))) + " cm", kGrey,
                 11);
}

} // namespace Lab
