// A body without a skeleton: it has a place, a heading and a speed, and gets where it is told to go. Matches
// without a picture can be played with it.
#pragma once

#include "anim/actor/actor.h"

namespace Animation
{

class PlainActor : public VORNActor
{
public:
    Vector3 getPosition() const override { return m_position; }
    float getFacing() const override { return m_facing; }
    float getSpeed() const override { return m_speed; }
    Vector3 computeVelocity() const override;
    void setPosition(Vector3 position) override;
    void setFacing(float heading) override { m_facing = m_targetFacing = m_direction = heading; }
    void setMoveTarget(Vector3 point, bool arrive) override;
    Vector3 getMoveTarget() const override { return m_target; }
    void setSpeed(float speed) override;
    float getSpeedRequest() const override { return m_wantedSpeed; }
    void setTargetFacing(float heading) override { m_targetFacing = heading; }
    void setMaxSpeed(float speed) override { m_maxSpeed = speed; }
    float getMaxSpeed() const override { return m_maxSpeed; }
    void setCruiseSpeed(float speed) override { m_cruiseSpeed = speed; }
    float getCruiseSpeed() const override { return m_cruiseSpeed; }
    void setAcceleration(float change) override { m_acceleration = change; }
    void advance(float frames) override;
    bool isBusy() const override { return false; }
    std::optional<Vector3> getBallInHand() const override;
    void addTo(StateHash& hash) const override
    {
        hash.add(m_position, m_target, m_facing, m_targetFacing, m_direction, m_speed, m_wantedSpeed,
                 m_cruiseSpeed, m_maxSpeed, m_acceleration, m_arrives);
    }

private:
    Vector3 m_position, m_target;
    float m_facing = 0, m_targetFacing = 0;
    float m_direction = 0; // of its way
    float m_speed = 0, m_wantedSpeed = 0, m_cruiseSpeed = 6, m_maxSpeed = 9, m_acceleration = 0.4f;
    bool m_arrives = false;
};

} // namespace Animation
