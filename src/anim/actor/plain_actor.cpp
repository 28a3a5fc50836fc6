/*
 * Steers a point towards its target: a step settles speed, direction and facing, in that order,
 * and then moves, so the body may face another way than it goes.
 */
#include "anim/actor/plain_actor.h"

#include "system/angle.h"

#include <algorithm>

namespace Animation
{

static constexpr float kTurn = 0.02f; // at most, a frame

static float turned(float from, float to, float most)
{
    // From 0.45 to -0.45 the way is 0.1 across the half turn, not -0.9; with a limit of 0.02 the
    // result is 0.47.
    return MATCHMATH_wrapTurn(from + std::clamp(MATCHMATH_wrapTurn(to - from), -most, most));
}

Vector3 PlainActor::computeVelocity() const
{
    const SineCosine way = MATH_sincos(m_direction);
    return {way.sine * m_speed, 0, way.cosine * m_speed};
}

void PlainActor::setPosition(Vector3 position)
{
    m_position = position;
    // Target and wanted speed stay, so the next advance() can set off again from a standstill.
    m_speed = 0;
}

void PlainActor::setMoveTarget(Vector3 point, bool arrive)
{
    m_target = {point.x, 0, point.z};
    m_arrives = arrive;
}

void PlainActor::setSpeed(float speed)
{
    m_wantedSpeed = std::min(speed, m_maxSpeed);
}

void PlainActor::advance(float frames)
{
    const Vector3 way = m_target - m_position;
    const float distance = VEC3_length({way.x, 0, way.z});
    float wanted = m_wantedSpeed;
    // The limit falls from 166 units out to 0 at 6 units; at 86 units it is half the top speed,
    // 4.5 of 9.
    if (m_arrives)
        wanted = std::min(wanted, m_maxSpeed * std::clamp((distance - 6) / 160, 0.0f, 1.0f));
    m_speed += std::clamp(wanted - m_speed, -m_acceleration * frames, m_acceleration * frames);
    // Standing he may set off anywhere; at speed he has to turn.
    if (distance > 1)
        m_direction = turned(m_direction, MATH_atan2(way.x, way.z), m_speed > 4 ? kTurn * frames : 0.5f);
    m_facing = turned(m_facing, m_targetFacing, kTurn * frames);
    if (m_speed > 0)
        m_position += computeVelocity() * frames;
}

std::optional<Vector3> PlainActor::getBallInHand() const
{
    const SineCosine ahead = MATH_sincos(m_facing);
    return m_position + Vector3{ahead.sine * 10, 60, ahead.cosine * 10};
}

} // namespace Animation
