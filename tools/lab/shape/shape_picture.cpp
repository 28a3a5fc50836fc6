/*
 * Draws the current match from above into a grid of panels on one board. at() turns a pitch
 * position into a place on the panel that m_added selects, and all drawing goes through it.
 * addDrawn() finishes a panel by raising m_added, so whatever else belongs on that panel, such as
 * cells, lines or a legend, has to be drawn before. Positions are read from the match at the
 * moment of each call.
 */
#include "lab/shape/shape_picture.h"

#include "ai/team/space/regions.h"
#include "ai/team/tactics/state.h"
#include "match/core/actors.h"

namespace Lab
{

static constexpr double kMargin = 200;
static constexpr Colour kTeams[] = {kRed, kBlue};

// Of one pitch with its margins.
static Point panelSize()
{
    return {match().pitch.length + 2 * kMargin, match().pitch.width + 2 * kMargin};
}

static int pixelsFor(int columns)
{
    return columns == 1 ? 1200 : 600 * columns;
}

// Five pitches give 3 columns and (5 + 2) / 3 = 2 rows, ten give 4 columns and 3 rows. `pitches`
// must be at least 1, because the row count divides by m_columns. Each member is computed from the
// ones before it, so their order in the class matters.
ShapePicture::ShapePicture(int pitches)
    : m_columns(std::min(pitches, pitches > 9 ? 4 : 3)),
      m_pixel(m_columns * panelSize().x / pixelsFor(m_columns)),
      m_board(pixelsFor(m_columns),
              {0, 0, m_columns * panelSize().x, ((pitches + m_columns - 1) / m_columns) * panelSize().y})
{
}

// From above, with z to the right: x is up the page then.
Point ShapePicture::at(Vector3 point) const
{
    // The panel's centre plus the offset on the pitch. With 3 columns, m_added = 3 is column 0 of
    // row 1. Half a margin of shift downwards leaves 300 units above the pitch, where the title
    // goes, and 100 below.
    const Point size = panelSize();
    return {(m_added % m_columns + 0.5) * size.x + point.z,
            (m_added / m_columns + 0.5) * size.y + kMargin / 2 - point.x};
}

void ShapePicture::drawBox(Vector3 a, Vector3 b)
{
    m_board.curve(std::array{at(a), at({a.x, 0, b.z}), at(b), at({b.x, 0, a.z}), at(a)}, kGreen, 1.2);
}

void ShapePicture::drawLines()
{
    const PitchModel& pitch = match().pitch;
    for (const float side : {-1.0f, 1.0f})
    {
        const auto fromGoalLine = [&](float halfWidth, float depth) {
            drawBox({-halfWidth, 0, side * pitch.halfLength},
                    {halfWidth, 0, side * (pitch.halfLength - depth)});
        };
        // A depth of half the length ends at z = 0, so the two sides together draw the outline and
        // the halfway line. The negative depth of the goal below puts its box behind the goal
        // line.
        fromGoalLine(pitch.halfWidth, pitch.halfLength);
        fromGoalLine(PitchModel::kPenaltyAreaHalfWidth, PitchModel::kPenaltyAreaDepth);
        fromGoalLine(PitchModel::kGoalAreaHalfWidth, PitchModel::kGoalAreaDepth);
        fromGoalLine(PitchModel::kGoalMouthHalfWidth, -PitchModel::kNetDepthLow);
    }
    m_board.circle(at({}), PitchModel::kCentreCircleRadius, kGreen, 1.2);
}

void ShapePicture::drawCells(const VoronoiDiagram& diagram)
{
    for (VoronoiIndex region = 0; region < diagram.faceCount; region++)
    {
        std::vector<Point> outline;
        for (const RegionEdge edge : RegionWalk(diagram, region))
        {
            outline.push_back(at(AISPACE_toGround(edge.from)));
            m_board.line(outline.back(), at(AISPACE_toGround(edge.to)), kGrey, 0.7);
        }
        Colour pale = kTeams[diagram.faces[region].owner->team->index];
        pale.alpha = 30;
        // A region whose walk has no edges leaves no outline to fill.
        if (!outline.empty())
            m_board.fill(outline, pale);
    }
}

void ShapePicture::drawTeam(const MatchTeam& team)
{
    const Colour colour = kTeams[team.index];
    for (const PlayerRef player : team.onPitch())
    {
        if (std::fabs(PLAYER_getPosition(*player).x) > match().pitch.halfWidth + kMargin)
            continue; // parked out of sight in a practice
        const Point point = at(PLAYER_getPosition(*player));
        m_board.dot(point, colour, 9);
        m_board.text({point.x, point.y + 4 * m_pixel}, std::to_string(player->positionCode), kWhite, 10,
                     Align::centre);
    }
    const Point reference = at(match().tactics.reference.points[team.index]);
    // circle() takes units of the pitch, so the radius in pixels is scaled by m_pixel. Radii of 11
    // and 14 pixels keep both teams' circles visible when their points coincide.
    m_board.circle(reference, (11 + 3 * team.index) * m_pixel, colour, 1.2);
}

void ShapePicture::add(std::string_view title, std::optional<Partition> cells)
{
    // Comes first, so that the lines and players are drawn over the cells.
    if (cells)
        drawCells(AISPACE_diagram(*cells));
    addDrawn(title,
             [this]
             {
                 for (const MatchTeam& team : match().teams)
                     drawTeam(team);
             });
}

void ShapePicture::addDrawn(std::string_view title, const std::function<void()>& draw)
{
    drawLines();
    draw();
    m_board.dot(at(match().ball.position), kBlack, 4);
    m_board.text(at({match().pitch.halfWidth + 60, 0, -match().pitch.halfLength}), title, kBlack, 14);
    // Has to stay last: from here on at() points to the next panel.
    m_added++;
}

void ShapePicture::addLine(Vector3 from, Vector3 to, Colour colour, double width)
{
    m_board.line(at(from), at(to), colour, width);
    m_board.dot(at(to), colour, width + 1.5);
}

void ShapePicture::addLegend(int row, std::string_view text, Colour colour)
{
    constexpr double rowHeight = 14, indent = 6; // pixels
    const Point corner = at({match().pitch.halfWidth, 0, -match().pitch.halfLength});
    // Row 0 stands 14 pixels below the corner and row 2 stands 42 below; m_pixel turns these into
    // units.
    m_board.text({corner.x + indent * m_pixel, corner.y + (row + 1) * rowHeight * m_pixel}, text, colour, 12);
}

void ShapePicture::addWithOfficials(std::string_view title)
{
    // Drawn before add(), which moves on to the next panel.
    for (const auto* official : {&ACTOR_ofReferee(), &ACTOR_ofLinesman(0), &ACTOR_ofLinesman(1)})
        m_board.dot(at(official->getPosition()), kOrange, 7);
    add(title, {});
}

} // namespace Lab
