// Drawings of bodies in motion, for every subject that looks at players.
#pragma once

#include "lab/drawing/board.h"
#include "system/vector.h"

namespace Lab
{

// A body at one moment: the joints of the 26 bones that move it, and the ball when it plays a part. Metres,
// from where the motion began: x to the left, y up, z ahead.
struct BodyShot
{
    std::array<Vector3, 26> joints;
    std::array<Vector3, 2> heels, ballsOfFeet, toeTips; // on the sole
    std::array<Vector3, 2> knees, elbows;               // before the knee, behind the elbow
    std::array<Vector3, 2> fingertips;                  // of a straight hand
    // Of index finger and other fingers: the knuckle, the middle joint and the tip.
    std::array<std::array<std::array<Vector3, 3>, 2>, 2> fingers;
    Vector3 crown, nose;
    std::optional<Vector3> ball;
    float time = 0; // frames
    Vector3 root;
};

// From the side (he looks to the right), from the front, and his way from above.
class MotionSheet
{
public:
    MotionSheet(int columns, int rows);
    // One motion a row, its shots one after another.
    void addRow(std::string_view title, std::span<const BodyShot> shots, std::span<const Vector3> path);
    // Leaves rows empty and returns their area, for a drawing of the caller's own on board().
    Area skipRows(int rows);
    Board& board() { return m_board; }
    bool save(const std::string& file) const { return m_board.save(file); }

private:
    Board m_board;
    int m_columns, m_row = 0;
};

} // namespace Lab
