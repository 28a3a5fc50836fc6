#include "anim/scene/prop_path.h"

#include "system/power.h"

namespace Animation
{

namespace
{

void bounceOffGround(Vector3& position, Vector3& velocity)
{
    constexpr float kHorizontalRetention = 0.984375f, kLeastRebound = 0.05f;
    position.y = 0;
    velocity.x *= kHorizontalRetention;
    velocity.z *= kHorizontalRetention;
    const float impact = 1.5f * std::fabs(velocity.y), share = impact / (impact + 1);
    velocity.y *= -share * share;
    if (velocity.y < kLeastRebound)
        velocity.y = 0;
}

PropPath::Entry presentEntry(const PropPath& path)
{
    const int index = std::clamp(int(path.step), 0, PropPath::kSteps - 2);
    const PropPath::Entry &from = path.entries[index], &to = path.entries[index + 1];
    const float fraction = path.step - float(index);
    return {from.position + (to.position - from.position) * fraction,
            from.velocity + (to.velocity - from.velocity) * fraction};
}

// Returns how far a start velocity of 1 carries in that many steps.
float reachOfUnitSpeed(float drag, int steps)
{
    return drag > 0 ? float((1 - MATH_pow(1.0 - drag, steps)) / drag) : float(steps);
}

Vector3 horizontalVelocityTo(const PropPath& path, Vector3 target, float drag, int steps)
{
    const Vector3 offset = target - ANIM_samplePropPathPosition(path);
    return Vector3{offset.x, 0, offset.z} / reachOfUnitSpeed(drag, steps);
}

} // namespace

void ANIM_computePropPath(PropPath& path, Vector3 position, Vector3 velocity)
{
    constexpr float kLeastCurlingSpin = 0.005f;
    const PropDragConstants& constants = path.constants;
    float spin = path.spin;
    path.step = 0;
    for (PropPath::Entry& entry : path.entries)
    {
        entry = {position, velocity};
        position += velocity;
        const bool flies = position.y > 0;
        const float drag = flies ? constants.dragXZ : constants.friction;
        velocity.x -= velocity.x * drag;
        velocity.z -= velocity.z * drag;
        if (flies)
            velocity.y += constants.gravity - velocity.y * constants.dragY;
        if (std::fabs(spin) > kLeastCurlingSpin)
        {
            velocity.x += constants.curl * velocity.z * spin;
            velocity.z -= constants.curl * velocity.x * spin;
        }
        spin *= constants.spinRetention;
        if (position.y < 0)
            bounceOffGround(position, velocity);
    }
}

void ANIM_resetPropPath(PropPath& path, Vector3 velocity)
{
    ANIM_computePropPath(path, ANIM_samplePropPathPosition(path), velocity);
}

void ANIM_advancePropPath(PropPath& path, float steps)
{
    path.step += steps;
    if (path.step > PropPath::kSteps - 2)
        ANIM_resetPropPath(path, presentEntry(path).velocity);
}

Vector3 ANIM_samplePropPathPosition(const PropPath& path)
{
    return presentEntry(path).position;
}

float ANIM_samplePropPathSpeed(const PropPath& path)
{
    return VEC3_length(presentEntry(path).velocity);
}

bool ANIM_solveGroundPass(PropPath& path, Vector3 target, int steps)
{
    if (steps < 1)
        return false;
    ANIM_resetPropPath(path, horizontalVelocityTo(path, target, path.constants.friction, steps));
    return true;
}

bool ANIM_solveAirKick(PropPath& path, Vector3 target, int steps)
{
    if (steps < 1)
        return false;
    const float drag = path.constants.dragY, reach = reachOfUnitSpeed(drag, steps), time = float(steps);
    const float fall = path.constants.gravity * (drag > 0 ? (time - reach) / drag : time * (time - 1) / 2);
    Vector3 velocity = horizontalVelocityTo(path, target, path.constants.dragXZ, steps);
    velocity.y = (target.y - ANIM_samplePropPathPosition(path).y - fall) / reach;
    ANIM_resetPropPath(path, velocity);
    return true;
}

void ANIM_propPlaneResponse(PropPath& path, const PropContact& contact)
{
    const Vector3 velocity = presentEntry(path).velocity, relative = velocity - contact.velocity;
    const float inwards = std::min(VEC3_dot(contact.normal, relative), 0.0f) * contact.normal.y;
    const float rise =
        velocity.y - (1 + contact.restitution) * inwards - (1 - contact.grip) * (relative.y - inwards);
    ANIM_resetPropPath(path, {contact.velocity.x, rise, contact.velocity.z});
}

void ANIM_propSpinResponse(PropPath& path, const PropContact& contact)
{
    constexpr float kSkinSpeedPerSpin = 10 * kPropBallRadius, kSpinPerSlip = 0.0015f * kPropBallRadius;
    constexpr float kMostSpin = 0.01f;
    const Vector3 velocity = presentEntry(path).velocity, normal = contact.normal;
    const Vector3 relative =
        velocity - contact.velocity + Vector3{-normal.z, 0, normal.x} * (kSkinSpeedPerSpin * path.spin);
    const float approach = VEC3_dot(normal, relative);
    if (approach > 0)
        return;
    const Vector3 slip = (relative - normal * approach) * (1 - contact.grip);
    path.spin =
        std::clamp(path.spin - kSpinPerSlip * (normal.x * slip.z - normal.z * slip.x), -kMostSpin, kMostSpin);
    ANIM_resetPropPath(path, velocity - normal * ((1 + contact.restitution) * approach) - slip);
}

} // namespace Animation
