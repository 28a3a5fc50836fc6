// The camera's third stage, and those of its modes that take their views from the placement library.

#include "geom2d/measure.h"
#include "match/control/controllers.h"
#include "match/control/pad_actions.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "pres/camera/sources.h"
#include "pres/camera/stages.h"

namespace
{

// Evaluates an entry and takes its K value.
CameraView viewOfEntry(int entry, Vector3 point = g_camera.target.point)
{
    g_camera.kValue = PRES_entryKValue(entry);
    return PRES_evaluateEntry(entry, point);
}

Vector3 acrossHalfwayLine(Vector3 point)
{
    return {point.x, point.y, -point.z};
}

Vector3 throughCentreSpot(Vector3 point)
{
    return {-point.x, point.y, -point.z};
}

// Moves a view's position and target by one of the two functions above.
CameraView reflected(CameraView view, Vector3 (*reflect)(Vector3))
{
    view.position = reflect(view.position);
    view.target = reflect(view.target);
    CAMERA_computeAngles(view);
    return view;
}

CameraView viewOfMirroredEntry(int entry)
{
    CameraView view = viewOfEntry(entry, acrossHalfwayLine(g_camera.target.point));
    view.roll = -view.roll;
    return reflected(view, acrossHalfwayLine);
}

CameraView fadeEntries(int from, int to, float share, Vector3 point = g_camera.target.point)
{
    if (share == 0 || share == 1)
        return viewOfEntry(share == 0 ? from : to, point);
    g_camera.kValue = CAMERA_blendKValues(PRES_entryKValue(from), PRES_entryKValue(to), share);
    const CameraView first = PRES_evaluateEntry(from, point);
    return CAMERA_blendViews(first, PRES_evaluateEntry(to, point), share);
}

// Share 1 is the entry as written and share 0 its mirror image. In between, `mirroredWhileFading` is used.
CameraView fadeFromMirror(int entry, int mirroredWhileFading, float share)
{
    if (share == 0 || share == 1)
        return share == 0 ? viewOfMirroredEntry(entry) : viewOfEntry(entry);
    const CameraView mirrored = viewOfMirroredEntry(mirroredWhileFading);
    return CAMERA_blendViews(mirrored, viewOfEntry(entry), share);
}

void findPossessionEnd()
{
    std::optional<int> team;
    const BallState& ball = match().ball;
    if (g_camera.param(CameraParam::replayPlaying))
        team = CAMERA_replayedBall().value_or(ReplayedBall{}).holderTeam;
    else if (const PlayerRef player = ball.possessor ? ball.possessor : ball.controlPlayer)
        team = player->team->index;
    if (team)
        g_camera.placement.possessionEnd = match().teams[*team].defendedEnd;
}

// Moves a cross-fade's weight one update towards 1 or 0.
float advanceWeight(float& weight, bool rising, CameraParam speed)
{
    const float change = g_camera.placement.changed ? 1 : float(g_camera.param(speed)) * 0.001f;
    return weight = std::clamp(weight + (rising ? change : -change), 0.0f, 1.0f);
}

float advancePossessionWeight()
{
    findPossessionEnd();
    PlacementStage& stage = g_camera.placement;
    return advanceWeight(stage.possessionWeight, stage.possessionEnd == 1, CameraParam::possessionFadeSpeed);
}

float advanceHalfWeight()
{
    return advanceWeight(g_camera.placement.halfWeight, g_camera.target.point.z >= 0,
                         CameraParam::halfFadeSpeed);
}

// The styles without entries of their own for throw-ins widen their view then.
CameraView widenedForThrowIn(CameraView view)
{
    using enum CameraStyle;
    const CameraStyle style = g_camera.style;
    if (match().state.playState == PlayState::throwIn && style != broadcast && style != action &&
        style != side && style != tele)
        view.fieldOfView = CAMERA_degrees(45);
    return view;
}

CameraView mirrorByPossession(int entry, int throwInEntry, float weight)
{
    const bool throwIn = match().state.playState == PlayState::throwIn &&
                         g_camera.style != CameraStyle::action && throwInEntry != kNoPresEntry;
    return widenedForThrowIn(fadeFromMirror(entry, throwIn ? throwInEntry : entry, weight));
}

CameraView mirrorByTaker(int entry)
{
    int& end = g_camera.placement.possessionEnd;
    if (const PlayerRef taker = match().state.marker.taker)
        end = taker->team->defendedEnd;
    return widenedForThrowIn(end == 1 ? viewOfEntry(entry) : viewOfMirroredEntry(entry));
}

// The entries are written for a kick towards +z.
CameraView byTakersFoot(int rightFooted, int leftFooted)
{
    const PlayerRef taker = match().state.marker.taker;
    if (!taker)
        return g_camera.placement.view;
    const int entry = TEAMSHEET_findById(taker->team->index, taker->id).leftFooted ? leftFooted : rightFooted;
    if (taker->team->defendedEnd != 1)
        return viewOfEntry(entry);
    return reflected(viewOfEntry(entry, throughCentreSpot(g_camera.target.point)), throughCentreSpot);
}

CameraView timedFade(Vector3 point = g_camera.target.point)
{
    const PlacementStage& stage = g_camera.placement;
    const float running =
        g_camera.clock - stage.startTime - float(g_camera.param(CameraParam::fadeDelay)) * 0.1f;
    const float duration = float(g_camera.param(CameraParam::fadeTime)) * 0.1f;
    const float share = running < 0 ? 0 : running >= duration ? 1 : running / duration;
    return fadeEntries(stage.entryA, stage.entryB, CAMERA_smoothStep(share), point);
}

float wantedParameterWeight()
{
    return std::clamp(float(g_camera.param(CameraParam::fadeWeight)) * 0.001f, 0.0f, 1.0f);
}

float advanceParameterWeight()
{
    constexpr float kTouchLineStrip = 224, kLargestChange = 0.01f;
    float& weight = g_camera.placement.parameterWeight;
    if (std::fabs(match().ball.position.x) >= match().pitch.halfWidth - kTouchLineStrip)
        return weight = 0;
    return weight += std::clamp(wantedParameterWeight() - weight, -kLargestChange, kLargestChange);
}

// The view freezes before it looks straight down, where its heading would flip.
CameraView directorEntry(int entry)
{
    constexpr float kNearlyVertical = 0.15f, kTurnWhenHalted = 0.05f; // radians
    std::optional<CameraView>& latched = g_camera.placement.latchedView;
    CameraView view = latched ? *latched : viewOfMirroredEntry(entry);
    if (MATCHMATH_absWrapTurn(view.pitch * kTurnsPerRadian + 0.25f) * kRadiansPerTurn < kNearlyVertical)
        latched = view;
    if (match().state.flags & kMatchHalted)
    {
        view.heading += kTurnWhenHalted;
        CAMERA_targetFromAngles(view, VEC3_distance(view.position, view.target));
    }
    return view;
}

struct CameraZone
{
    float left, right, back, front; // the least and greatest x, then z
    std::string_view entry;

    bool contains(Vector3 point, float margin) const
    {
        return point.x >= left - margin && point.x <= right + margin && point.z >= back - margin &&
               point.z <= front + margin;
    }
};
constexpr std::array<CameraZone, 3> kCameraZones = {{{-1000, 1000, 1500, 5000, "Demo Pos Goal"},
                                                     {-1000, 1000, -5000, -1500, "Demo Neg Goal"},
                                                     {1000, 5000, -2000, 2000, "Demo Near Sideline"}}};

// Cuts to another entry when the target enters a zone.
CameraView byZone(int elsewhere)
{
    constexpr float kHysteresis = 400;
    PlacementStage& stage = g_camera.placement;
    const Vector3 point = g_camera.target.point;
    if (stage.zoneSeconds > 0)
        stage.zoneSeconds -= g_camera.step;
    else if (!stage.zone || !kCameraZones[*stage.zone].contains(point, kHysteresis))
    {
        const auto found = std::ranges::find_if(kCameraZones, [&](const CameraZone& zone)
                                                { return zone.contains(point, 0); });
        std::optional<std::size_t> zone;
        if (found != kCameraZones.end())
            zone = found - kCameraZones.begin();
        if (std::exchange(stage.zone, zone) != zone)
        {
            CAMERA_setTransition(TransitionChoice(g_camera.transition), ShotChange::cut);
            stage.zoneSeconds = float(g_camera.param(CameraParam::zoneHoldSeconds));
        }
    }
    return viewOfEntry(stage.zone ? PRES_findEntry(kCameraZones[*stage.zone].entry) : elsewhere);
}

bool isViewButtonHeld()
{
    const ControllerRef controller = CONTROL_getTeamController(match().teams[0], 0);
    return controller && CONTROL_getActionValue(*controller, PadAction::R2);
}

CameraView place(PlacementMode mode, int a, int b, CameraView previous)
{
    const Vector3 point = g_camera.target.point;
    switch (mode)
    {
    case PlacementMode::entry:
        return viewOfEntry(a);
    case PlacementMode::fadeByPossession:
        return fadeEntries(b, a, advancePossessionWeight());
    case PlacementMode::mirrorByPossession:
        return mirrorByPossession(a, b, advancePossessionWeight());
    case PlacementMode::mirrorByTaker:
        return mirrorByTaker(a);
    case PlacementMode::fadeByHalf:
        return fadeEntries(b, a, advanceHalfWeight());
    case PlacementMode::mirrorByHalf:
        return fadeFromMirror(a, a, advanceHalfWeight());
    case PlacementMode::timedFadeByHalf:
        return point.z > 0 ? timedFade() : reflected(timedFade(acrossHalfwayLine(point)), acrossHalfwayLine);
    case PlacementMode::byTakersFoot:
        return byTakersFoot(a, b);
    case PlacementMode::timedFade:
        return timedFade();
    case PlacementMode::timedFadeByPossession:
    {
        CameraView view = timedFade();
        if (g_camera.placement.possessionEnd != 1)
            view.target = throughCentreSpot(view.target);
        CAMERA_computeAngles(view);
        return view;
    }
    case PlacementMode::fadeByParameter:
        return fadeEntries(a, b, advanceParameterWeight());
    case PlacementMode::director:
        return directorEntry(a);
    case PlacementMode::zones:
        return byZone(a);
    case PlacementMode::byButton:
        return viewOfEntry(isViewButtonHeld() ? b : a);
    case PlacementMode::closeUpOnTrack:
        CAMERA_updateTrackCam(previous);
        return previous;
    case PlacementMode::closeUp:
        CAMERA_updateProceduralCam(previous);
        return previous;
    default:
        return CAMERA_computePlacement(mode).value_or(previous);
    }
}

} // namespace

CameraView CAMERA_viewByPossession(int entry)
{
    return mirrorByPossession(entry, kNoPresEntry, advancePossessionWeight());
}

void CAMERA_setPlacement(const PlacementChoice& choice, ShotChange how)
{
    using enum PlacementMode;
    PlacementStage& stage = g_camera.placement;
    stage.select(choice);

    // Each mode reads only its own working values, so all can start afresh.
    const Vector3 focus = CAMERA_directorFocus().point;
    stage.startTime = g_camera.clock;
    stage.parameterWeight = wantedParameterWeight();
    stage.latchedView.reset();
    stage.zone.reset();
    stage.zoneSeconds = 0;
    stage.nearSide = focus.x > 0;
    if (choice.mode == orbit)
    {
        const Vector3 toEye = g_camera.transition.output.position - focus;
        stage.orbitAngle = MATH_atan2(toEye.z, toEye.x);
    }
    else if (choice.mode == demoOrbit)
        stage.orbitAngle = 0.25f;
    else if (choice.mode == closeUp || choice.mode == closeUpOnTrack)
        stage.mode = CAMERA_startCloseUp(choice.mode);
    else if ((choice.mode == throwIn || choice.mode == throwInEitherSide) && how != ShotChange::quiet)
        stage.throwInUpdates = 0;
}

void CAMERA_updatePlacement()
{
    PlacementStage& stage = g_camera.placement;
    stage.view.near = kDefaultNear;
    stage.view.far = kDefaultFar;
    const bool closeUp = stage.mode == PlacementMode::closeUp || stage.mode == PlacementMode::closeUpOnTrack;
    stage.view = place(stage.mode, stage.entryA, stage.entryB, stage.view);
    if (closeUp && g_camera.closeUp.finished && g_camera.closeUp.followUp)
    {
        // The stages run again, so that the cut does not start from the close-up's view.
        CAMERA_setShot(CameraShot::openPlay, ShotChange::cut);
        CAMERA_updateSubject();
        CAMERA_updateTarget();
        return CAMERA_updatePlacement();
    }
    CAMERA_applyStyleLevels(stage.view);
    stage.changed = false;
}
