// Steers one player with the ball through a drill, in place of the player AI, and measures what he does.
#pragma once

#include "lab/actors/actor_lab.h"
#include "match/body/dribble_node.h"

namespace Lab
{

struct DribbleFigures
{
    float farthestBall = 0;     // in units
    float largestFootGap = 0;   // in metres, from the foot to the ball's surface at the touches of sequences
    std::string worstMove;      // the sequence with that gap
    int framesMovedByOther = 0; // in which the ball left its path without a kick
};

// Returns how far the nearer foot is from the surface of the ball with this lowest point, in metres.
float footGap(const BodyShot& body, Vector3 ball);

class Dribbler
{
public:
    // Does what the reception task does at a touch: the player becomes the ball's possessor.
    static const Animation::DribbleCallbacks kCallbacks;

    // The frames go into the trace if there is one.
    Dribbler(Drill& drill, MatchPlayer& player, Trace* trace = nullptr);

    // Starts a new dribble from standing, with the ball at rest a stride ahead.
    void begin(Vector3 position, float heading, float speed);
    // Returns the player's dribble node, or null while he plays another one.
    Animation::DribbleNode* node() const;
    void steer(float heading, float speed);
    void play(int frames);

    // Returns whether he runs in this direction at this speed with the ball ahead of him.
    bool isDribblingTowards(float heading, float speed) const;
    // Returns the sequences whose touches he has made since the last call.
    std::vector<const Animation::Sequence*> takeTouchedMoves() { return std::exchange(m_touchedMoves, {}); }
    const DribbleFigures& figures() const { return m_figures; }

private:
    void step();
    void measureTouch(Vector3 ball);

    Drill& m_drill;
    MatchPlayer& m_player;
    Trace* m_trace;
    float m_heading = 0, m_speed = 0;
    std::vector<const Animation::Sequence*> m_touchedMoves;
    DribbleFigures m_figures;
};

} // namespace Lab
