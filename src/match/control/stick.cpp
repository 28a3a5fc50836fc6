#include "match/control/stick.h"

#include "geom2d/measure.h"
#include "match/control/aim.h"
#include "match/control/control_state.h"
#include "match/core/actors.h"

StickPolar CONTROL_stickToPolar(StickVector stick)
{
    constexpr float fullDeflection = 127, deadZone = 0.125f;
    const float magnitude = float(std::max(std::abs(stick.x), std::abs(stick.y))) / fullDeflection;
    if (magnitude < deadZone)
        return {};
    return {std::min(magnitude, 1.0f), MATH_atan2(float(stick.y), float(stick.x))};
}

float CONTROL_cameraRelativeAngle(const MatchController& controller, float angle)
{
    constexpr float stepsPerTurn = 1024;
    const float camera = controller.now().values[std::size_t(PadAction::cameraHeading)];
    return MATCHMATH_wrapTurn(angle + camera / stepsPerTurn);
}

// Returns how far the smoothed direction turns in one frame when it lags behind by this angle.
static float smoothingStep(float lag)
{
    if (lag < 0.125f)
        return 1.0f / 360;
    if (lag < 0.25f)
        return 1.0f / 120;
    return lag < 0.375f ? 1.0f / 90 : 0;
}

static void snapDirection(MatchController& controller, float direction)
{
    controller.smoothedDirection = controller.targetDirection = controller.previousDirection = direction;
    controller.directionChangeFrame = match().state.clock.frame;
}

static void CONTROL_smoothDirection(MatchController& controller)
{
    const std::optional<float> direction = CONTROL_getRunDirection(controller);
    if (!direction)
        return snapDirection(controller, PLAYER_getFacing(*controller.player));
    if (*direction != controller.targetDirection)
    {
        controller.previousDirection = std::exchange(controller.targetDirection, *direction);
        controller.directionChangeFrame = match().state.clock.frame;
    }
    if (MATCHMATH_absWrapTurn(controller.previousDirection - *direction) >= 0.5f)
    {
        controller.smoothedDirection = *direction;
        return;
    }
    const float turn = MATCHMATH_wrapTurn(*direction - controller.smoothedDirection), lag = std::fabs(turn);
    if (lag >= match().control.snapAngle)
        return snapDirection(controller, *direction);
    // The last step is shortened, or the direction would swing to and fro around the stick's.
    const float step = std::min(smoothingStep(lag), lag);
    controller.smoothedDirection =
        MATCHMATH_wrapTurn(controller.smoothedDirection + std::copysign(step, turn));
}

void CONTROL_updateStick(MatchController& controller)
{
    const StickPolar stick = CONTROL_stickToPolar(CONTROL_getStickVector(controller));
    controller.stickMagnitude = stick.magnitude;
    controller.stickAngle = stick.angle;
    controller.stickDirection = CONTROL_cameraRelativeAngle(controller, stick.angle);
    CONTROL_updateAim(controller);
    CONTROL_smoothDirection(controller);
}

std::optional<float> CONTROL_getStickAngle(ControllerRef controller)
{
    if (!controller || controller->stickMagnitude == 0)
        return {};
    return controller->stickAngle;
}

std::optional<float> CONTROL_getStickDirection(ControllerRef controller)
{
    if (!controller || controller->stickMagnitude == 0)
        return {};
    return controller->stickDirection;
}

std::optional<float> CONTROL_getRunDirection(ControllerRef controller)
{
    if (controller && match().state.clock.frame < controller->forcedEndFrame)
        return controller->forcedDirection;
    return CONTROL_getStickDirection(controller);
}

void CONTROL_forceDirection(MatchController& controller, float heading, int frames)
{
    controller.forcedDirection = heading;
    controller.forcedEndFrame = match().state.clock.frame + frames;
}

std::optional<StickPolar> CONTROL_getSecondStickPolar(ControllerRef controller)
{
    if (!controller)
        return {};
    const StickPolar stick = CONTROL_stickToPolar(CONTROL_getActionPair(*controller));
    if (stick.magnitude == 0)
        return {};
    return StickPolar{stick.magnitude, CONTROL_cameraRelativeAngle(*controller, stick.angle)};
}

std::optional<float> CONTROL_getStickRun(ControllerRef controller)
{
    const std::optional<StickPolar> stick = CONTROL_getSecondStickPolar(controller);
    return stick ? std::optional(stick->angle) : std::nullopt;
}
