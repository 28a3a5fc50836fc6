// The facing and the direction of a run as the body shows them. The root of a player may turn round within
// three frames; his hips can't, so they follow it. Where the player is and how he moves doesn't depend on
// this.
//
// Angles are turns.
#pragma once

#include "system/angle.h"
#include "system/state_hash.h"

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
    void follow(float facing, float direction, float speed, float frames);

    float facing() const { return m_facing; }
    float direction() const { return MATCHMATH_wrapTurn(m_facing + m_wayOfLegs); }

    void addTo(StateHash& hash) const { hash.add(m_facing, m_wayOfLegs); }

private:
    float m_facing = 0, m_wayOfLegs = 0; // the latter relative to the facing
};

} // namespace Animation
