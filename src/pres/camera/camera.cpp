/*
 * Runs the match's one camera, g_camera. CAMERA_initForMatch resets the state, switches it on and
 * fills MATCH_hooks.camera. After that each CAMERA_step works out subject, target, placement and
 * transition in turn and copies the result into g_camera.published, which CAMERA_state hands out.
 * Shot requests from the match write their parameters first and then select the shot. Whole states
 * go onto a stack of two for replays, and CAMERA_switchOff clears the flag that the getters and
 * the shot calls check.
 */
#include "pres/camera/camera.h"

#include "input/controllers.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "pres/camera/stages.h"
#include "system/settings.h"

namespace
{

constexpr int kHighestStyleLevel = 10;

// A stack: the first g_savedCameraCount entries hold saved states, the newest last.
std::array<CameraState, 2> g_savedCameras;
std::size_t g_savedCameraCount = 0;

void CAMERA_resetParams()
{
    using enum CameraParam;
    const int fadeSpeed = VAR_exists("CAM_TRANSITION_SPEED") ? VAR_getint("CAM_TRANSITION_SPEED") : 10;
    const std::pair<CameraParam, int> defaults[] = {{blendTime, 50},
                                                    {waypointEntry, kNoPresEntry},
                                                    {waypointTime, 50},
                                                    {fadeDelay, 10},
                                                    {fadeTime, 50},
                                                    {closeUpClearance, 5},
                                                    {zoneHoldSeconds, 2},
                                                    {userHeight, 8192},
                                                    {userZoom, 11000},
                                                    {possessionFadeSpeed, fadeSpeed},
                                                    {halfFadeSpeed, fadeSpeed}};
    // Only these parameters are written; the others keep what the fresh CameraState gave them, so
    // the state must be replaced first.
    for (const auto& [param, value] : defaults)
        g_camera.param(param) = value;
}

// Returns the style with this number, or the first style if there is none.
CameraStyle styleOfSetting(int number, int styles)
{
    return CameraStyle(number >= 0 && number < styles ? number : 0);
}

void requestShot(const ShotRequest& request)
{
    // With a blend time of 0 both blend parameters keep their values.
    if (request.blendTime)
    {
        CAMERA_setParam(CameraParam::blendTime, request.blendTime);
        CAMERA_setParam(CameraParam::blendLinear, 0);
    }
    // Player parameters hold the number plus one: player 4 is stored as 5.
    if (request.target)
        CAMERA_setParam(CameraParam::followedPlayer, request.target.number() + 1);
    if (request.shot == CameraShot::closeUp || request.shot == CameraShot::closeUpOnTrack)
    {
        // CAMERA_startCloseUp reads the subject when a close-up begins, so these are set before
        // the shot is.
        CAMERA_setParam(CameraParam::closeUpSubject, int(request.subject));
        CAMERA_setParam(CameraParam::closeUpPlayer, request.target.number() + 1);
    }
    CAMERA_setShot(request.shot, request.change);
}

std::optional<MatchCamera> viewForMatch()
{
    const CameraView* view = CAMERA_state();
    return view ? std::optional(MatchCamera{view->position, view->target, view->fieldOfView}) : std::nullopt;
}

void returnFromReplay()
{
    CAMERA_popState();
    // The saved state brings back its old style and levels, so options changed since the push are
    // applied again, unless CAMERA_SCHEME fixes the style.
    if (!VAR_exists("CAMERA_SCHEME"))
        CAMERA_applyOptions();
}

} // namespace

void CAMERA_initForMatch()
{
    // The order matters: the new state wipes parameters and levels, which are filled in after it,
    // and CAMERA_setStyle below refuses while the camera is off.
    g_camera = CameraState();
    g_camera.on = true;
    g_savedCameraCount = 0;
    PRES_kValue = kDefaultKValue;
    CAMERA_resetParams();
    g_camera.heightLevels.fill(kNeutralStyleLevel);
    g_camera.zoomLevels.fill(kNeutralStyleLevel);
    if (VAR_exists("CAM_OVERRIDE_BOUNDING_BOX"))
        g_camera.target.boxOverride = MATCHMATH_feetToUnits(VAR_getfloat("CAM_OVERRIDE_BOUNDING_BOX"));
    MATCH_hooks.camera = {
        .view = viewForMatch,
        .shot = CAMERA_getShot,
        .setShot = requestShot,
        .holdSubject = [] { CAMERA_setParam(CameraParam::holdSubject, 1); },
        .isCloseUpFinished = CAMERA_isPlayerCamFinished,
        // Linked machines can use different cameras, which must not influence the match.
        .looksAlongPitch = []
        { return CAMERA_getStyle() == CameraStyle::endToEnd && !MATCH_hooks.link.isActive(); },
        .pushState = [] { CAMERA_pushState(); },
        .popState = returnFromReplay};

    if (VAR_exists("CAMERA_SCHEME"))
        CAMERA_setStyle(styleOfSetting(VAR_getint("CAMERA_SCHEME"), int(CameraStyle::demo)));
    else
    {
        // Called outright because CAMERA_applyOptions skips a style that is already current, and a
        // fresh state would then get no shot.
        CAMERA_setStyle(styleOfSetting(VAR_getint("OPTIONS/CAMERA"), kCameraStyles));
        CAMERA_applyOptions();
    }
}

void CAMERA_switchOff()
{
    g_camera.on = false;
    MATCH_hooks.camera = {};
}

static void CAMERA_update()
{
    // Starts from the published K value, so that a step in which no stage changes it hands the
    // same value back.
    g_camera.kValue = PRES_kValue;
    CAMERA_updateSubject();
    CAMERA_updateTarget();
    CAMERA_updatePlacement();
    CAMERA_updateTransition();
}

void CAMERA_step(float step)
{
    constexpr float kSmallest = 0.0001f;
    if (!g_camera.on)
        return;
    // From 65536ths to seconds: kCameraStepTime, about 1092.27, becomes 1/60.
    g_camera.step = step / 65536;
    g_camera.clock += g_camera.step;
    CAMERA_update();

    // The reference is to the published copy, so the corrections below leave transition.output as
    // it was.
    CameraView& view = g_camera.published = g_camera.transition.output;
    if (view.fieldOfView <= 0)
        view.fieldOfView = kSmallest;
    if (view.position.y < 0)
        view.position.y = kSmallest;
    // A busy cut-scene engine writes PRES_kValue itself, and this would overwrite it.
    if (MATCH_hooks.cutScenes.state() == CutSceneState::idle)
        PRES_kValue = g_camera.kValue;
    CONTROLLERS_setcameraheading(view.heading * kTurnsPerRadian);
}

const CameraView* CAMERA_state()
{
    return g_camera.on ? &g_camera.published : nullptr;
}

bool CAMERA_takeCutFlag()
{
    // Reading clears the flag, so a second reader would miss the cut.
    return std::exchange(g_cameraHasCut, false);
}

bool CAMERA_setShot(CameraShot shot, ShotChange how)
{
    if (!g_camera.on)
        return false;
    CAMERA_buildShot(shot, how);
    g_camera.shot = shot;
    return true;
}

std::optional<CameraShot> CAMERA_getShot()
{
    return g_camera.on ? std::optional(g_camera.shot) : std::nullopt;
}

void CAMERA_setOverride(const CameraOverride& choice, ShotChange how)
{
    g_camera.custom = choice;
    CAMERA_setShot(CameraShot::custom, how);
}

bool CAMERA_setStyle(CameraStyle style)
{
    if (!g_camera.on)
        return false;
    g_camera.style = style;
    CAMERA_setShot(g_camera.shot, ShotChange::cut);
    EVENT_post(GameEvent::cameraChosen);
    return true;
}

std::optional<CameraStyle> CAMERA_getStyle()
{
    return g_camera.on ? std::optional(g_camera.style) : std::nullopt;
}

void CAMERA_setStyleLevelA(CameraStyle style, int level)
{
    // Stored even while the camera is off, but CAMERA_initForMatch sets the levels back to
    // neutral. A level of 12 becomes 10.
    g_camera.zoomLevels[std::size_t(style)] = std::clamp(level, 0, kHighestStyleLevel);
}

void CAMERA_setStyleLevelB(CameraStyle style, int level)
{
    g_camera.heightLevels[std::size_t(style)] = std::clamp(level, 0, kHighestStyleLevel);
}

int CAMERA_getStyleLevelA(CameraStyle style)
{
    return g_camera.on ? g_camera.zoomLevels[std::size_t(style)] : 0;
}

int CAMERA_getStyleLevelB(CameraStyle style)
{
    return g_camera.on ? g_camera.heightLevels[std::size_t(style)] : 0;
}

void CAMERA_applyOptions()
{
    const CameraStyle style = styleOfSetting(VAR_getint("OPTIONS/CAMERA"), kCameraStyles);
    // CAMERA_setStyle cuts and posts cameraChosen even for the current style, so it is called only
    // on a change.
    if (style != g_camera.style)
        CAMERA_setStyle(style);
    CAMERA_setStyleLevelB(style, VAR_getint("OPTIONS/CAMERA_HEIGHT"));
    CAMERA_setStyleLevelA(style, VAR_getint("OPTIONS/CAMERA_ZOOM"));
}

bool CAMERA_setParam(CameraParam param, int value)
{
    if (g_camera.on)
        g_camera.param(param) = value;
    return g_camera.on;
}

int CAMERA_getParam(CameraParam param)
{
    return g_camera.on ? g_camera.param(param) : 0;
}

void CAMERA_adjustUserView(int angle, int height, int zoom)
{
    constexpr int kFullTurn = 65536, kLowest = 1000, kHighest = 16383, kNarrowest = 1450, kWidest = 16384;
    using enum CameraParam;
    // The remainder keeps its sign: 65000 + 1000 gives 464, while 0 - 100 stays -100, the same
    // direction as 65436.
    CAMERA_setParam(userAngle, (CAMERA_getParam(userAngle) + angle) % kFullTurn);
    // The upper limit is just under a quarter turn, which is 16384.
    CAMERA_setParam(userHeight, std::clamp(CAMERA_getParam(userHeight) + height, kLowest, kHighest));
    CAMERA_setParam(userZoom, std::clamp(CAMERA_getParam(userZoom) + zoom, kNarrowest, kWidest));
}

bool CAMERA_pushState()
{
    if (!g_camera.on || g_savedCameraCount == g_savedCameras.size())
        return false;
    // A copy of everything, the parameters and a close-up under way included.
    g_savedCameras[g_savedCameraCount++] = g_camera;
    return true;
}

bool CAMERA_popState()
{
    // The depth is 0 while the camera is off, which covers both reasons to refuse.
    if (CAMERA_getStateDepth() == 0)
        return false;
    g_camera = g_savedCameras[--g_savedCameraCount];
    g_cameraHasCut = true; // the restored view has nothing to do with the last one drawn
    return true;
}

void CAMERA_clearStateStack()
{
    g_savedCameraCount = 0;
}

int CAMERA_getStateDepth()
{
    return g_camera.on ? int(g_savedCameraCount) : 0;
}

void CAMERA_setCloseUpPoint(Vector3 point)
{
    g_camera.closeUp.point = point;
}

void CAMERA_enableCloseUpFollowUp()
{
    g_camera.closeUp.followUp = true;
}

bool CAMERA_isPlayerCamFinished()
{
    return g_camera.on && g_camera.closeUp.finished;
}

bool CAMERA_isBeyondNegativeX()
{
    constexpr float kFarSide = -400;
    return g_camera.on && g_camera.transition.output.position.x < kFarSide;
}

void CAMERA_setDebugSubject(PlayerRef player)
{
    g_camera.debugSubject = player;
}

void CAMERA_selectDebugSubject(CloseUpSubject kind)
{
    // Here the scorer's kind stands for the last kicker.
    g_camera.debugSubject =
        CAMERA_findPlayer(kind == CloseUpSubject::scorer ? CloseUpSubject::lastKicker : kind);
}

std::optional<CameraView> CAMERA_debugView()
{
    constexpr Vector3 kOffset{1000, 500, 0};
    if (!g_camera.on || !g_camera.debugSubject)
        return {};
    // Read at each call, so the view follows the player as he moves; the eye stays 1000 units
    // along x and 500 above him.
    const Vector3 at = PLAYER_getPosition(*g_camera.debugSubject);
    CameraView view{at + kOffset, at, CAMERA_degrees(60), 0, 5, kDefaultFar};
    CAMERA_computeAngles(view);
    return view;
}
