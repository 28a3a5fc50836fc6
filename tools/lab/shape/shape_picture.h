// The picture of `lab shape`: pitches side by side, each with the match as it stood when it was added.
#pragma once

#include "ai/team/space/partition.h"
#include "lab/drawing/board.h"
#include "system/vector.h"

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
    bool save(const std::string& file) const { return m_board.save(file); }

private:
    Point at(Vector3 point) const;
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
