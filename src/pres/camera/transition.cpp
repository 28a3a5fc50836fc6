// The camera's last stage: cuts, blends, inertia and the wobble of a hand-held camera.

#include "ai/player/set_piece/set_pieces.h"
#include "geom2d/geometry.h"
#include "geom2d/measure.h"
#include "match/control/pad_actions.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/restarts/short_free_kick.h"
#include "pres/camera/stages.h"
#include "system/random.h"

namespace
{

constexpr float kFullChaseGain = 10;

void startBlend(CameraParam time, CameraParam linear)
{
    const float seconds = float(g_camera.param(time)) * 0.1f;
    TransitionStage& stage = g_camera.transition;
    stage.blend = {.timeLeft = seconds,
                   .duration = seconds,
                   .linear = g_camera.param(linear) != 0,
                   .from = stage.output,
                   .fromSpeed = stage.speed,
                   .fromKValue = PRES_kValue};
}

// Stops a running blend and the chase's movement, which would otherwise go on in the new shot.
void stopMovement()
{
    TransitionStage& stage = g_camera.transition;
    stage.blend = {};
    stage.chase = {};
    stage.chaseGain = kFullChaseGain;
}

void announceCut()
{
    g_camera.transition.announceCut = g_cameraHasCut = true;
}

// Lets the view from which a blend leads go on moving, and slows it down with a time constant of half a
// second. Otherwise a moving picture would stop when the blend begins.
void moveOn(CameraView& view, ViewSpeed& speed)
{
    constexpr float kSlowing = 2; // a second
    const float kept = std::max(1 - kSlowing * g_camera.step, 0.0f);
    view.position += speed.position * g_camera.step;
    view.target += speed.target * g_camera.step;
    view.fieldOfView += speed.fieldOfView * g_camera.step;
    speed = {speed.position * kept, speed.target * kept, speed.fieldOfView * kept};
}

// A low camera must not cut off the ground in front of it, so its near plane ends where the pitch begins.
void CAMERA_limitNearPlane(CameraView& view)
{
    constexpr float kLow = 160, kSurround = 160, kNearest = 5;
    if (view.position.y > kLow)
        return;
    const float outside = MATCHMATH_planarDistance(view.position, AI_clampToPitch(view.position, -kSurround));
    view.near = std::max(std::min(view.near, outside), kNearest);
}

// Returns the shot's view, or the view on the way to it while a blend runs.
CameraView advanceBlend(const CameraView& shot)
{
    CameraBlend& blend = g_camera.transition.blend;
    if (blend.timeLeft <= 0)
        return shot;
    float left = blend.timeLeft / blend.duration;
    if (!blend.linear)
        left = CAMERA_smoothStep(left);
    blend.timeLeft -= g_camera.step;
    moveOn(blend.from, blend.fromSpeed);

    const CameraView *from = &blend.from, *to = &shot;
    if (blend.waypoint)
    {
        if (!blend.split)
        {
            const float first = MATCHMATH_planarDistance(blend.from.position, blend.waypoint->position);
            const float second = MATCHMATH_planarDistance(blend.waypoint->position, shot.position);
            blend.split = first + second > 0 ? second / (first + second) : 0.5f;
        }
        if (left < *blend.split)
        {
            from = &*blend.waypoint;
            left /= *blend.split;
        }
        else if (left < 1)
        {
            to = &*blend.waypoint;
            left = (left - *blend.split) / (1 - *blend.split);
        }
    }
    CameraView view = CAMERA_blendViews(*to, *from, left);
    g_camera.kValue = CAMERA_blendKValues(g_camera.kValue, blend.fromKValue, left);
    CAMERA_limitNearPlane(view);
    return view;
}

// Moves a value by the share `k` along a cubic curve that ends at the input.
void chase(ChaseComponent& component, float input, float k)
{
    const float inputVelocity = (component.previousInput - input) / k, gap = input - component.value;
    const float cubic = component.velocity + inputVelocity - 2 * gap;
    const float square = 3 * gap - inputVelocity - 2 * component.velocity;
    component.previousInput = input;
    component.value += (component.velocity + (square + cubic * k) * k) * k;
    component.velocity += (2 * square + 3 * cubic * k) * k;
}

CameraView blendAndChase(const CameraView& shot)
{
    constexpr float kGainRecovery = 0.05f, kDamping = 0.9f;
    TransitionStage& stage = g_camera.transition;
    const float k = g_camera.step * stage.chaseGain;
    if (stage.chaseGain < kFullChaseGain)
        stage.chaseGain += kGainRecovery;

    CameraView view = advanceBlend(shot);
    const std::array values{&view.position.x, &view.position.y, &view.position.z,
                            &view.target.x,   &view.target.y,   &view.target.z,
                            &view.near,       &view.far,        &view.fieldOfView};
    for (std::size_t i = 0; i < values.size(); i++)
    {
        ChaseComponent& component = stage.chase[i];
        if (stage.changed)
            component.previousInput = component.value = *values[i];
        else if (k > 0)
            chase(component, *values[i], k);
        component.velocity *= kDamping;
        *values[i] = component.value;
    }
    view.roll = 0;
    CAMERA_computeAngles(view);
    return view;
}

// Returns the rotation, in turns, that would follow the taker's aim.
float findAimAngle()
{
    // The angle to a receiver is measured from the view that is already rotated, so this gain makes the
    // camera settle about three quarters of the way to him.
    constexpr float kReceiverGain = 3.14159f, kTurnsPerStickUnit = -0.07853982f / 128;
    const PlayerRef taker = match().state.marker.taker;
    const TransitionStage& stage = g_camera.transition;
    if (!taker)
        return 0;
    if (g_camera.shot != CameraShot::freeKickToReceiver)
        return taker->task == Task::shortFreeKick
                   ? MATCHMATH_wrapTurn(SETPIECE_shortFreeKickAngle(*taker) - stage.aimStart)
                   : stage.aimRotation; // after the kick the camera no longer turns
    if (const PlayerRef receiver = SETPIECE_receiverTarget())
    {
        const CameraView& view = stage.output;
        return kReceiverGain *
               MATCHMATH_wrapTurn(MATCHMATH_heading(view.position, PLAYER_getPosition(*receiver)) -
                                  MATCHMATH_heading(view.position, view.target));
    }
    return taker->controller ? float(CONTROL_getStickVector(*taker->controller).x) * kTurnsPerStickUnit : 0;
}

CameraView followAim(const CameraView& shot)
{
    constexpr float kSmoothing = 0.04f;
    float& rotation = g_camera.transition.aimRotation;
    rotation += (findAimAngle() - rotation) * kSmoothing;
    CameraView view = blendAndChase(shot);
    const Vector3 pivot = g_camera.target.point;
    for (Vector3* point : {&view.position, &view.target})
        *point = pivot + AI_rotateXZ(*point - pivot, -rotation); // headings turn the other way
    CAMERA_computeAngles(view);
    return view;
}

float drawAmplitude()
{
    return float(RAND_next16() % 2000) * 0.001f - 1;
}

// Returns the oscillator's next value, from -1 to 1. Speed and amplitude change in segments of random length.
float advanceOscillator(WobbleOscillator& wave)
{
    if (wave.framesLeft <= 0)
    {
        wave.framesLeft = wave.length = RAND_next16() % 100 + 10;
        wave.startSpeed = float(RAND_next16() % 1000) * 0.00015f;
        wave.endSpeed = wave.startSpeed * float(RAND_next16() % 1000) * 0.001f;
        wave.startAmplitude = std::exchange(wave.endAmplitude, drawAmplitude());
    }
    else
        wave.framesLeft--;
    const float done = float(wave.length - wave.framesLeft) / float(wave.length);
    wave.phase += wave.startSpeed + done * (wave.endSpeed - wave.startSpeed);
    return MATH_sin(wave.phase * kTurnsPerRadian) *
           (wave.startAmplitude + done * (wave.endAmplitude - wave.startAmplitude));
}

CameraView transitionView(CameraView shot)
{
    constexpr float kLargestSwing = 0.125f; // turns
    TransitionStage& stage = g_camera.transition;
    if (stage.changed && stage.blend.orCut &&
        MATCHMATH_absWrapTurn((shot.heading - stage.blend.from.heading) * kTurnsPerRadian) > kLargestSwing)
    {
        stopMovement();
        announceCut();
    }
    switch (stage.mode)
    {
    case TransitionMode::smooth:
        return stage.smoothed =
                   stage.changed ? shot : CAMERA_blendViews(stage.smoothed, shot, stage.smoothing);
    case TransitionMode::chase:
    case TransitionMode::holdThenCut:
        return blendAndChase(shot);
    case TransitionMode::followAim:
        return followAim(shot);
    case TransitionMode::wobble:
        if (g_camera.param(CameraParam::wobbleOn))
            CAMERA_applyWobble(shot, std::exchange(g_camera.param(CameraParam::wobbleRestart), 0),
                               float(g_camera.param(CameraParam::wobbleStrength)));
        return shot;
    default:
        return shot;
    }
}

} // namespace

void CAMERA_slowDownChase()
{
    constexpr float kSlowGain = 2.4f;
    TransitionStage& stage = g_camera.transition;
    // The stored velocities are scaled by the gain. When the gain falls, they must be enlarged, or a moving
    // picture would stop abruptly.
    for (ChaseComponent& component : stage.chase)
        component.velocity *= stage.chaseGain / kSlowGain;
    stage.chaseGain = kSlowGain;
}

void CAMERA_applyWobble(CameraView& view, bool restart, float strength)
{
    auto& [heading, pitch] = g_camera.transition.wobble;
    if (restart)
        for (WobbleOscillator* wave : {&heading, &pitch})
        {
            wave->endAmplitude = drawAmplitude();
            wave->framesLeft = -1;
        }
    const float reach = strength * view.fieldOfView * 0.005f;
    view.heading += reach * advanceOscillator(heading);
    view.pitch += reach * advanceOscillator(pitch);
    CAMERA_targetFromAngles(view, VEC3_distance(view.position, view.target));
}

void CAMERA_setTransition(const TransitionChoice& choice, ShotChange how)
{
    TransitionStage& stage = g_camera.transition;
    const bool same = choice == stage;
    stage.select(choice);

    // Each mode reads only its own working values, so all can start afresh.
    const PlayerRef taker = match().state.marker.taker;
    stage.smoothing = choice.a ? std::clamp(float(choice.a) * 0.01f, 0.001f, 1.0f) : 0.1f;
    stage.holdStart = g_camera.clock;
    stage.aimRotation = 0;
    stage.aimStart = taker ? SETPIECE_shortFreeKickAngle(*taker) : 0;

    if (how == ShotChange::blend || how == ShotChange::blendOrCut)
    {
        startBlend(CameraParam::blendTime, CameraParam::blendLinear);
        stage.blend.orCut = how == ShotChange::blendOrCut;
    }
    else if (how == ShotChange::blendThroughWaypoint)
    {
        startBlend(CameraParam::waypointTime, CameraParam::waypointLinear);
        stage.blend.waypoint = CAMERA_viewByPossession(g_camera.param(CameraParam::waypointEntry));
    }
    else
    {
        stopMovement();
        if (how == ShotChange::cut || !same)
            announceCut();
    }
}

void CAMERA_updateTransition()
{
    constexpr int kBlendAfterHold = 50;
    TransitionStage& stage = g_camera.transition;
    const CameraView before = stage.output;
    stage.output = transitionView(g_camera.placement.view);
    if (stage.changed)
        stage.speed = {};
    else if (g_camera.step > 0)
        stage.speed = {(stage.output.position - before.position) / g_camera.step,
                       (stage.output.target - before.target) / g_camera.step,
                       (stage.output.fieldOfView - before.fieldOfView) / g_camera.step};
    stage.changed = false;
    if (stage.mode == TransitionMode::holdThenCut && g_camera.clock - stage.holdStart >= float(stage.a) / 60)
    {
        g_camera.param(CameraParam::blendTime) = kBlendAfterHold;
        g_camera.param(CameraParam::blendLinear) = 0;
        CAMERA_setShot(CameraShot(stage.b), ShotChange::blend);
    }
    if (std::exchange(stage.announceCut, false))
        EVENT_post(GameEvent::cameraCut);
}
