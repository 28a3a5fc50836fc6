#include "match/control/aim.h"

#include "match/core/movement.h"

// Fingers that come up only take away from their push: clearly less is left, and all of it was there before.
// Anything else is a new push.
static bool isLettingGo(StickVector stick, const StickAim& aim)
{
    constexpr float clearlyLess = 0.8f; // one arrow key of two leaves 0.7 of the push
    const auto left = float(stick.x * stick.x + stick.y * stick.y);
    return left < clearlyLess * clearlyLess * float(aim.x * aim.x + aim.y * aim.y) &&
           left <= float(stick.x * aim.x + stick.y * aim.y);
}

void CONTROL_updateAim(MatchController& controller)
{
    constexpr int longestRelease = 8; // frames from the first finger that comes up to the last
    const StickVector stick = CONTROL_getStickVector(controller);
    StickAim& aim = controller.aim;
    if (isLettingGo(stick, aim))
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

bool CONTROL_isArrowLeftOver(const MatchPlayer& shooter, float heading)
{
    constexpr float sameWay = 1 / 16.0f, besideGoal = 0.1f;
    const std::optional<float> last = shooter.controller->lastKick.heading;
    const float toGoal = PLAYER_angleToPoint(shooter, TEAM_attackedGoal(*shooter.team));
    return last && MATCHMATH_absWrapTurn(heading - *last) <= sameWay &&
           MATCHMATH_absWrapTurn(heading - toGoal) > besideGoal;
}

void CONTROL_steerTowards(MatchController& controller, float heading)
{
    controller.smoothedDirection = heading;
    CONTROL_forceDirection(controller, heading, 1);
}
