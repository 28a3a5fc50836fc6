// A feedback controller that turns a wanted value into smooth changes from frame to frame. Actors use one
// each for their movement direction, their facing and their lean.
#pragma once

#include "system/angle.h"
#include "system/state_hash.h"

#include <algorithm>

namespace Animation
{

class Damper
{
public:
    // The factors of the error, of its running average, and of its change since the last step.
    struct Gains
    {
        float proportional = 0.1f, smoothing = 0.05f, change = -0.05f;
    };

    void setGains(Gains gains) { m_gains = gains; }
    void reset() { m_smoothedError = m_previousError = 0; }

    // Returns what to add to the current value in this frame.
    float step(float current, float target)
    {
        return respond(target - current, [](float value) { return value; });
    }
    // The same for angles in turns, the shorter way round and by no more than the limit.
    float stepAngle(float current, float target, float limit)
    {
        const auto wrap = [](float turns) { return MATCHMATH_wrapTurn(turns); };
        return wrap(std::clamp(respond(wrap(target - current), wrap), -limit, limit));
    }

    void addTo(StateHash& hash) const
    {
        hash.add(m_gains.proportional, m_gains.smoothing, m_gains.change, m_smoothedError, m_previousError);
    }

private:
    template<class Wrap>
    float respond(float error, Wrap wrap)
    {
        // An average that decays towards 0 is cut off before it becomes denormal, which is slow.
        constexpr float kNegligible = 1e-20f;
        m_smoothedError = (4 * m_smoothedError + error) * 0.2f;
        if (std::fabs(m_smoothedError) < kNegligible)
            m_smoothedError = 0;
        const float change = wrap(error - m_previousError);
        m_previousError = error;
        return m_gains.proportional * error + m_gains.smoothing * m_smoothedError + m_gains.change * change;
    }

    Gains m_gains;
    float m_smoothedError = 0, m_previousError = 0;
};

} // namespace Animation
