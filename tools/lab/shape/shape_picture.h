// The picture of `lab shape`: pitches side by side, each with the match as it stood when it was added.
#pragma once

#include "ai/team/space/partition.h"
#include "lab/drawing/board.h"
#include "system/vector.h"

#include <functional>
#include <optional>

namespace Lab
{

class ShapePicture
{
public:
    explicit ShapePicture(int pitches);
    void add(std::string_view title, std::optional<Partition> cells);
    // As add(), with the referee and the linesmen.
    void addWithOfficials(std::string_view title);
    // Adds a pitch with only its lines and the ball. `draw` puts the rest on it, using at() and board().
    void addDrawn(std::string_view title, const std::function<void()>& draw);
    // These draw on the pitch that is added next. The legend's rows run down from its upper left corner.
    void addLine(Vector3 from, Vector3 to, Colour colour, double width);
    void addLegend(int row, std::string_view text, Colour colour);
    bool save(const std::string& file) const { return m_board.save(file); }

    Point at(Vector3 point) const;
    Board& board() { return m_board; }

private:
    void drawBox(Vector3 a, Vector3 b);
    void drawLines();
    void drawCells(const VoronoiDiagram& diagram);
    void drawTeam(const MatchTeam& team);

    int m_columns;
    double m_pixel; // in units
    Board m_board;
    int m_added = 0;
};

} // namespace Lab
