// The facing and the direction of a run as the body shows them. The root of a player may turn round within
// three frames; his hips can't, so they follow it. Where the player is and how he moves doesn't depend on
// this.
//
// Angles are turns.
#pragma once

#include "system/angle.h"
#include "system/state_hash.h"

#include <algorithm>
#include <cmath>

namespace Animation
{

class ShownStride
{
public:
    void start(float facing, float direction)
    {
        m_facing = facing;
        m_wayOfLegs = MATCHMATH_wrapTurn(direction - facing);
    }

    // Call once an update, with the root's facing, direction and speed.
    void follow(float facing, float direction, float speed, float frames)
    {
        const float limit = frames * kHipsRate, before = m_facing;
        m_facing = approach(before, facing, limit);
        // Beyond a quarter turn he could end his run the wrong way round.
        if (const float lag = MATCHMATH_wrapTurn(facing - m_facing); std::fabs(lag) > kMostLag)
            m_facing = facing - std::copysign(kMostLag, lag);
        const float left = std::max(limit - std::fabs(m_facing - before), frames * kLeastRate);
        // A sprinter's legs keep to his way, or his feet would slide.
        const float step = speed > kSprint ? frames * kSprintRate : left / hipsPerWay(speed);
        m_wayOfLegs = MATCHMATH_wrapTurn(approach(m_wayOfLegs, MATCHMATH_wrapTurn(direction - facing), step));
        m_facing = MATCHMATH_wrapTurn(m_facing);
    }

    float facing() const { return m_facing; }
    float direction() const { return MATCHMATH_wrapTurn(m_facing + m_wayOfLegs); }

    void addTo(StateHash& hash) const { hash.add(m_facing, m_wayOfLegs); }

private:
    static constexpr float kHipsRate = 14 / 360.0f, kLeastRate = 3 / 360.0f; // in a frame
    static constexpr float kMostLag = 0.25f;
    static constexpr float kSprint = 6, kSprintRate = 0.06f; // units per frame; turns in a frame

    // Returns how far the hips turn with the way of the legs, as the gaits have it: hardly while he walks,
    // nearly all of it while he runs forwards, and more when he runs backwards and the way passes to the
    // other side.
    float hipsPerWay(float speed) const
    {
        constexpr float kWalk = 1.2f, kBackwards = 0.36f;
        return speed < kWalk ? 0.4f : std::fabs(m_wayOfLegs) < kBackwards ? 0.85f : 1.45f;
    }
    static float approach(float from, float to, float largestStep)
    {
        return from + std::clamp(MATCHMATH_wrapTurn(to - from), -largestStep, largestStep);
    }

    float m_facing = 0, m_wayOfLegs = 0; // the latter relative to the facing
};

} // namespace Animation
