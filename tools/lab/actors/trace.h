// What one player and the ball did, frame by frame: as a table of the hand-overs from one move to the next,
// and as a picture with the path from above and the body around each hand-over.
#pragma once

#include "anim/match_animation.h"
#include "lab/motion/motion_sheet.h"
#include "match/core/actors.h"

namespace Lab
{

// Returns the actor's body as the simulation sees it in this frame, in metres from the centre spot.
BodyShot bodyOf(Animation::VORNActor& actor);

class Trace
{
public:
    // Adds a frame. A new `move` is a hand-over; by default it is the name of the item that the actor plays.
    // A launch of the match's ball is marked as a touch.
    void record(const MatchPlayer& player, std::string_view move = {});
    // Shows a ball at this height of its lowest point in the frame just recorded.
    void showBall(Vector3 position);
    // Marks a point in the view from above.
    void mark(Vector3 point) { m_marks.push_back(point); }
    // Adds a point to a second path in the view from above, such as a camera's.
    void addToSidePath(Vector3 point) { m_sidePath.push_back(point); }

    void print() const;
    bool save(const std::string& file, int firstHandOver) const;

private:
    struct Frame
    {
        BodyShot body;
        float facing, speed;
        std::string move;
        bool handOver, touch;
    };

    std::vector<int> handOvers() const;
    float largestJolt(int frame) const;
    void drawFromAbove(Board& board, Area area) const;
    void addRow(MotionSheet& sheet, int number, int frame) const;

    std::vector<Frame> m_frames;
    std::vector<Vector3> m_marks, m_sidePath;
    std::uint32_t m_lastSerial = 0;
    int m_lastKickCount = 0;
};

} // namespace Lab
