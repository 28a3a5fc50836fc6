// What the clips of a move say about it: where it leads, when the ball is met, which run it goes on from and
// into. For the compiler of moves (bank.h).
#pragma once

#include "anim/bank/sequence.h"
#include "forge/motion/generate.h"
#include "forge/motion/moves.h"

namespace Motion
{

// A segment, and the recording that it plays.
struct PlayedClip
{
    Animation::Sequence::Segment segment;
    const Recording* recording = nullptr;
};

// The body on the move's own clock, from 0, 0 along +z.
class MoveMotion
{
public:
    MoveMotion(const Body& body, std::span<const PlayedClip> clips);

    int length() const { return m_length; } // frames until the next move takes over
    // Touches of the ball, who holds it how long, and where the move leads.
    std::vector<Animation::SequenceEvent> events(const Body& body) const;
    // How the ball rebounds from the part that first meets it; nothing when none does.
    std::optional<Animation::SequenceEvent> reboundEvent(const Body& body, const ReboundText& text) const;
    bool endsOnGround() const; // he lies, sits or kneels
    bool isHeader() const { return !m_touches.empty() && m_touches.front().with == BallPart::head; }

    struct Run
    {
        float speed = 0, way = 0; // units a frame; turns, from where he looks
    };
    Run runAt(int frame) const;
    Run wholeRun() const; // from the beginning to the end

    // The phase of a loop at which this body moves as the other one does at the frame.
    float phaseLike(const MoveMotion& other, int frame) const;

private:
    Vector3 ballAt(int frame) const;
    template<class Ball>
    void locateBall(int frame, Ball& ball) const;
    Animation::SequenceEvent holdEvent(const Body& body, const BallTouch& touch) const;
    float endsTowards() const;

    std::vector<ClipFrame> m_frames;
    std::vector<BallTouch> m_touches;
    int m_length = 0;
};

} // namespace Motion
