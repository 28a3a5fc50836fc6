#include "match/control/aim.h"

#include "match/core/match.h"

void CONTROL_updateAim(MatchController& controller)
{
    constexpr int longestRelease = 8;   // frames from the first finger that comes up to the last
    constexpr float clearlyLess = 0.8f; // one arrow key of two leaves 0.7 of the deflection
    const auto squaredPush = [](int x, int y) { return float(x * x + y * y); };
    const StickVector stick = CONTROL_getStickVector(controller);
    StickAim& aim = controller.aim;
    if (squaredPush(stick.x, stick.y) < clearlyLess * clearlyLess * squaredPush(aim.x, aim.y))
    {
        aim.framesLess += match().state.clock.framesThisStep;
        if (aim.framesLess <= longestRelease)
            return;
    }
    aim = {stick.x, stick.y};
}

std::optional<StickPolar> CONTROL_getAim(ControllerRef controller)
{
    if (!controller)
        return {};
    const StickPolar aim = CONTROL_stickToPolar({controller->aim.x, controller->aim.y});
    return aim.magnitude > 0 ? std::optional(aim) : std::nullopt;
}

void CONTROL_holdAim(MatchController& controller)
{
    controller.aim.framesLess = 0;
}

std::optional<float> CONTROL_getAimHeading(ControllerRef controller)
{
    const std::optional<StickPolar> aim = CONTROL_getAim(controller);
    return aim ? std::optional(CONTROL_cameraRelativeAngle(*controller, aim->angle)) : std::nullopt;
}

void CONTROL_steerTowards(MatchController& controller, float heading)
{
    controller.smoothedDirection = heading;
    CONTROL_forceDirection(controller, heading, 1);
}
