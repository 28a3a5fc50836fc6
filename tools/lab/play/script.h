// A scripted person who plays whole matches from a seat. No press is shorter than four frames, and at most
// two buttons are down at once.
#pragma once

#include "lab/play/seat.h"

namespace Lab
{

class Script
{
public:
    explicit Script(const Seat& seat) : m_seat(seat) {}

    // Returns what the hands do in the next frame.
    Hands play();

private:
    Hands press(Hands hands, int frames, int pauseFrames);
    Vector3 expected(int player, float frames) const;
    Vector3 expectedBall(float frames) const;
    float roomAlong(Vector3 from, Vector3 to, float frames) const;
    bool isOffside(Vector3 place) const;
    std::optional<Vector3> choosePass() const;
    float chooseRun() const;
    Hands takeRestart();
    Hands attack();
    Hands defend();

    const Seat& m_seat;
    Hands m_pressed;
    int m_pressFrames = 0;  // for which m_pressed is still held
    int m_pauseFrames = 0;  // before the next press
    bool m_ownBall = false; // the team had the ball last
};

} // namespace Lab
