// Film strips of duels: both bodies as their capsules, seen from the side and a little from above.
#pragma once

#include "lab/drawing/board.h"
#include "lab/tackles/ring.h"

namespace Lab
{

class DuelFilm
{
public:
    explicit DuelFilm(int strips);
    // Draws the moments around the shot with the number `climax`, and the same from above.
    void addStrip(std::string_view title, std::span<const DuelShot> shots, int climax);
    bool save(const std::string& file) const { return m_board.save(file); }

private:
    Board m_board;
    int m_strips = 0;
};

} // namespace Lab
