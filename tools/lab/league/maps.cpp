#include "lab/league/maps.h"

#include "lab/drawing/board.h"
#include "lab/league/counts.h"
#include "match/pitch/pitch.h"

namespace Lab
{
namespace
{

constexpr Colour kGround{24, 66, 44}, kLines{255, 255, 255, 110}, kWords{235, 240, 235};
constexpr Colour kScored{255, 214, 60}, kSaved{90, 190, 255}, kBlocked{190, 190, 190}, kWide{255, 110, 80};

// Some pitch on the board, seen from above; the side attacks upwards.
struct Plan
{
    Board& board;
    Point centre; // of the centre spot, in pixels
    double scale; // pixels a unit

    Point at(MapSpot spot) const { return {centre.x + spot.x * scale, centre.y - spot.z * scale}; }
    void box(float left, float bottom, float right, float top) const
    {
        const std::array<Point, 5> corners = {at({left, bottom}), at({right, bottom}), at({right, top}),
                                              at({left, top}), at({left, bottom})};
        board.curve(corners, kLines, 1.2);
    }
};

enum class Part
{
    whole,
    attackedEnd
};

void drawLines(const Plan& plan, const MatchMap& map, Part part)
{
    using Pitch = PitchModel;
    constexpr float kShownDepth = 2600; // of the attacked end
    const float width = map.halfWidth, length = map.halfLength;
    plan.box(-width, part == Part::whole ? -length : length - kShownDepth, width, length);
    for (const float end : {1.0f, -1.0f})
    {
        if (end < 0 && part == Part::attackedEnd)
            break;
        const float line = end * length;
        plan.box(-Pitch::kPenaltyAreaHalfWidth, line, Pitch::kPenaltyAreaHalfWidth,
                 line - end * Pitch::kPenaltyAreaDepth);
        plan.box(-Pitch::kGoalAreaHalfWidth, line, Pitch::kGoalAreaHalfWidth,
                 line - end * Pitch::kGoalAreaDepth);
        plan.box(-Pitch::kGoalMouthHalfWidth, line, Pitch::kGoalMouthHalfWidth, line + end * 100);
        plan.board.dot(plan.at({0, line - end * Pitch::kPenaltySpotDistance}), kLines, 1.5);
    }
    if (part == Part::whole)
    {
        plan.board.line(plan.at({-width, 0}), plan.at({width, 0}), kLines, 1.2);
        plan.board.circle(plan.at({}), Pitch::kCentreCircleRadius * plan.scale, kLines, 1.2);
    }
}

void drawTitle(const Plan& plan, const MatchMap& map, const char* format, auto... values)
{
    constexpr double kAbove = 22;
    char words[120];
    std::snprintf(words, sizeof words, format, values...);
    const Point corner = plan.at({-map.halfWidth, map.halfLength});
    plan.board.text({corner.x, corner.y - kAbove}, words, kWords, 15);
}

// From the ground's colour over yellow to red.
Colour heatColour(double share)
{
    const auto mix = [&](double low, double middle, double high)
    {
        return std::uint8_t(share < 0.5 ? low + (middle - low) * 2 * share
                                        : middle + (high - middle) * (2 * share - 1));
    };
    return {mix(kGround.red, 240, 215), mix(kGround.green, 200, 45), mix(kGround.blue, 70, 35)};
}

// Counts touches in cells and evens them out with their neighbours.
void drawHeat(const Plan& plan, std::span<const MatchCounts> matches)
{
    constexpr int kAcross = 44, kAlong = 64, kSmoothings = 2;
    constexpr double kBrightest = 0.995; // the share of cells below full red
    using Cells = std::array<std::array<double, kAcross>, kAlong>;
    const MatchMap& map = matches.front().map;
    Cells cells{};
    for (const MatchCounts& match : matches)
        for (const MapSpot& spot : std::span(match.map.touches.entries).first(match.map.touches.count))
        {
            const int column = int((spot.x / map.halfWidth + 1) / 2 * kAcross),
                      row = int((spot.z / map.halfLength + 1) / 2 * kAlong);
            cells[std::clamp(row, 0, kAlong - 1)][std::clamp(column, 0, kAcross - 1)]++;
        }
    for (int pass = 0; pass < kSmoothings; pass++)
    {
        const Cells before = cells;
        for (int row = 0; row < kAlong; row++)
            for (int column = 0; column < kAcross; column++)
            {
                double sum = 0;
                for (const int dz : {-1, 0, 1})
                    for (const int dx : {-1, 0, 1})
                        sum += before[std::clamp(row + dz, 0, kAlong - 1)]
                                     [std::clamp(column + dx, 0, kAcross - 1)];
                cells[row][column] = sum / 9;
            }
    }
    std::vector<double> sorted;
    for (const auto& row : cells)
        sorted.insert(sorted.end(), row.begin(), row.end());
    std::ranges::sort(sorted);
    const double most = std::max(sorted[std::size_t(kBrightest * double(sorted.size()))], 0.001);

    const float width = 2 * map.halfWidth / kAcross, length = 2 * map.halfLength / kAlong;
    for (int row = 0; row < kAlong; row++)
        for (int column = 0; column < kAcross; column++)
        {
            // Cells overlap a little, or the ground would show between them.
            constexpr float kOverlap = 8;
            const float left = float(column) * width - map.halfWidth,
                        near = float(row) * length - map.halfLength;
            const float right = std::min(left + width + kOverlap, map.halfWidth),
                        far = std::min(near + length + kOverlap, map.halfLength);
            const std::array<Point, 4> corners = {plan.at({left, near}), plan.at({right, near}),
                                                  plan.at({right, far}), plan.at({left, far})};
            plan.board.fill(corners, heatColour(std::min(cells[row][column] / most, 1.0)));
        }
}

// So many lines that each can still be seen, taken evenly from all matches.
void drawPasses(const Plan& plan, std::span<const MatchCounts> matches)
{
    constexpr int kMostLines = 700;
    constexpr Colour kCompleted{150, 235, 170, 105}, kLost{255, 110, 80, 120};
    int total = 0, seen = 0;
    for (const MatchCounts& match : matches)
        total += match.map.passes.count;
    const int step = total / kMostLines + 1;
    for (const MatchCounts& match : matches)
        for (const auto& pass : std::span(match.map.passes.entries).first(match.map.passes.count))
            if (seen++ % step == 0)
            {
                const Colour colour = pass.completed ? kCompleted : kLost;
                plan.board.line(plan.at(pass.from), plan.at(pass.to), colour, 1);
                plan.board.dot(plan.at(pass.to), colour, 2);
            }
}

Colour colourOfShot(ShotEnd end)
{
    constexpr Colour kColours[] = {kWide, kBlocked, kSaved, kScored};
    return kColours[int(end)];
}

// `goalsOnly` tells how each goal came about, and otherwise the colour tells how each shot ended.
void drawShots(const Plan& plan, std::span<const MatchCounts> matches, bool goalsOnly)
{
    constexpr std::size_t kCrowd = 40; // with more matches the dots are smaller
    const double size = matches.size() > kCrowd ? 2 : 3.5;
    for (const MatchCounts& match : matches)
        for (const auto& shot : std::span(match.map.shots.entries).first(match.map.shots.count))
            if (!goalsOnly)
                plan.board.dot(plan.at(shot.from), colourOfShot(shot.end), size);
            else if (shot.end == ShotEnd::scored)
                plan.board.dot(plan.at(shot.from),
                               shot.headed     ? kSaved
                               : shot.setPiece ? kWide
                                               : kScored,
                               size + 1);
}

void drawLegend(Board& board, Point at, std::initializer_list<std::pair<const char*, Colour>> entries)
{
    constexpr double kLetter = 8.5, kGap = 34;
    for (const auto& [words, colour] : entries)
    {
        board.dot({at.x, at.y - 4}, colour, 4);
        board.text({at.x + 9, at.y}, words, kWords, 13);
        at.x += double(std::string_view(words).size()) * kLetter + kGap;
    }
}

} // namespace

bool drawMaps(const std::string& file, std::span<const MatchCounts> matches)
{
    constexpr int kWidth = 1900, kHeight = 900;
    constexpr double kScale = 0.12, kZoom = 0.15;
    const auto sum = [&](Count count)
    {
        double total = 0;
        for (const MatchCounts& match : matches)
            total += match[count];
        return total;
    };
    const double played = std::max(sum(Count::matches), 1.0);
    Board board(kWidth, kHeight, kGround);
    const MatchMap& map = matches.front().map;

    const Plan touches{board, {300, 460}, kScale}, passes{board, {860, 460}, kScale};
    drawHeat(touches, matches);
    drawLines(touches, map, Part::whole);
    drawTitle(touches, map, "%.0f touches a match; the side attacks upwards", sum(Count::spells) / played);
    drawLines(passes, map, Part::whole);
    drawPasses(passes, matches);
    drawTitle(passes, map, "%.0f passes a match, %.0f %% completed", sum(Count::passes) / played,
              100 * sum(Count::completedPasses) / std::max(sum(Count::passes), 1.0));

    const Plan shots{board, {1500, 545}, kZoom}, goals{board, {1500, 980}, kZoom};
    drawLines(shots, map, Part::attackedEnd);
    drawShots(shots, matches, false);
    drawTitle(shots, map, "%.1f shots a match", sum(Count::shots) / played);
    drawLegend(board, {1460, 43},
               {{"scored", kScored}, {"saved", kSaved}, {"blocked", kBlocked}, {"wide", kWide}});
    drawLines(goals, map, Part::attackedEnd);
    drawShots(goals, matches, true);
    drawTitle(goals, map, "%.2f goals a match", sum(Count::goals) / played);
    drawLegend(board, {1460, 478}, {{"in play", kScored}, {"headed", kSaved}, {"set piece", kWide}});
    return board.save(file);
}

} // namespace Lab
