// Decides which of the smallest people on screen get a new pose in this frame. About half of them do, in
// turns, and all who move fast near the ball. Positions are pixels.
#pragma once

#include "system/vector.h"

class PosePolicy
{
public:
    static constexpr float kLivelySpeed = 4; // units a step

    void beginFrame(Vector4 ball, int screenWidth, int screenHeight)
    {
        m_ball = ball;
        m_width = float(screenWidth);
        m_height = float(screenHeight);
        m_skipsLeft = (m_candidates + 1) / 2;
        m_candidates = 0;
    }

    bool decide(Vector4 person, float speed, bool posedLastFrame)
    {
        if (speed > kLivelySpeed && isNearBall(person))
            return true;
        ++m_candidates;
        if (!posedLastFrame || m_skipsLeft == 0)
            return true;
        --m_skipsLeft;
        return false;
    }

private:
    bool isNearBall(Vector4 person) const
    {
        constexpr float kRadius = 250.0f / 640, kMargin = 0.1f; // shares of the screen
        const auto isInside = [](float place, float size)
        { return place > kMargin * size && place < (1 - kMargin) * size; };
        return VEC3_length({person.x - m_ball.x, person.y - m_ball.y, 0}) < kRadius * m_width &&
               isInside(person.x, m_width) && isInside(person.y, m_height);
    }

    Vector4 m_ball;
    float m_width = 0, m_height = 0;
    int m_candidates = 0, m_skipsLeft = 0;
};
