// The body of a player or an official, as the match sees it: where it stands, where it is told to go, how it
// moves on. Headings are turns, speeds units a frame, times frames.
#pragma once

#include "system/state_hash.h"
#include "system/vector.h"

#include <optional>

namespace Animation
{

class VORNActor
{
public:
    virtual ~VORNActor() = default;

    virtual Vector3 getPosition() const = 0;
    virtual float getFacing() const = 0;
    virtual float getSpeed() const = 0;
    virtual Vector3 computeVelocity() const = 0; // this frame's way

    // At once, without a step.
    virtual void setPosition(Vector3 position) = 0;
    virtual void setFacing(float heading) = 0;

    // What is asked of it; it gets there by its own pace.
    virtual void setMoveTarget(Vector3 point, bool arrive) = 0; // arrive: slows down before it
    virtual Vector3 getMoveTarget() const = 0;
    virtual void setSpeed(float speed) = 0; // not beyond the greatest
    virtual float getSpeedRequest() const = 0;
    virtual void setTargetFacing(float heading) = 0;
    virtual void setMaxSpeed(float speed) = 0;
    virtual float getMaxSpeed() const = 0;
    virtual void setCruiseSpeed(float speed) = 0; // that a task begins with
    virtual float getCruiseSpeed() const = 0;
    virtual void setAcceleration(float change) = 0; // of the speed, a frame

    // Moves on. When a move ends on the way, the next one begins there and gets the rest of the time.
    virtual void advance(float frames) = 0;

    virtual bool isBusy() const = 0; // with a move that nothing else may break off

    // Where the ball lies while a hand holds it in this frame of the present move.
    virtual std::optional<Vector3> getBallInHand() const = 0;

    virtual void addTo(StateHash& hash) const = 0;
};

} // namespace Animation
