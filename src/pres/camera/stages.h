// The camera's state and its four stages (modes.h). Only the files of this folder include it.
#pragma once

#include "anim/scene/scene_track.h"
#include "pres/camera/camera.h"

#include <array>

// `changed` is set when a shot selects the stage and cleared after the next update. A changed stage snaps
// to its input instead of smoothing it.
template<class Choice>
struct CameraStage : Choice
{
    bool changed = false;

    void select(const Choice& choice)
    {
        static_cast<Choice&>(*this) = choice;
        changed = true;
    }
};

struct SubjectStage : CameraStage<SubjectChoice>
{
    Vector3 point;
    std::optional<Vector3> smoothedAim; // mirrored to the near side
    Vector3 heldPoint;
    PlayerRef lastHolder;
};

struct TargetStage : CameraStage<TargetChoice>
{
    Vector3 point;
    std::optional<Vector3> latched;
    int graceUpdates = 0; // before the latch may close
    Vector3 boxCentre;
    Vector3 smoothedCentre;
    std::optional<float> boxOverride; // the half size that CAM_OVERRIDE_BOUNDING_BOX gives
};

struct PlacementStage : CameraStage<PlacementChoice>
{
    CameraView view;
    int possessionEnd = 0; // the end that the side with the ball defends
    float possessionWeight = 0, halfWeight = 0, parameterWeight = 0;
    float startTime = 0;
    std::optional<CameraView> latchedView;
    std::optional<std::size_t> zone;
    float zoneSeconds = 0;
    bool nearSide = false; // of the director's point when the mode was selected
    float orbitAngle = 0;  // turns
    int throwInUpdates = 0;
    float actionZoom = 0; // added to the zoom level in CameraStyle::action
};

// How fast a view moves and zooms, in units and radians a second.
struct ViewSpeed
{
    Vector3 position, target;
    float fieldOfView = 0;
};

// A timed change from an earlier view to the shot's. The times are in seconds.
struct CameraBlend
{
    float timeLeft = 0, duration = 0;
    bool linear = false;
    bool orCut = false; // cuts if the shot looks another way
    CameraView from;
    ViewSpeed fromSpeed;
    int fromKValue = 0;
    std::optional<CameraView> waypoint;
    std::optional<float> split; // the share of the time that the leg behind the waypoint takes
};

struct ChaseComponent
{
    float previousInput = 0, value = 0, velocity = 0;
};

struct WobbleOscillator
{
    float phase = 0, startSpeed = 0, endSpeed = 0; // radians, and radians per update
    float startAmplitude = 0, endAmplitude = 0;
    int framesLeft = 0, length = 0;
};

struct TransitionStage : CameraStage<TransitionChoice>
{
    CameraView output;
    ViewSpeed speed; // of the output
    bool announceCut = false;
    CameraBlend blend;
    float smoothing = 0;
    CameraView smoothed;
    std::array<ChaseComponent, 9> chase;
    float chaseGain = 0;
    float holdStart = 0;
    float aimRotation = 0, aimStart = 0; // turns
    std::array<WobbleOscillator, 2> wobble;
};

struct CloseUpState
{
    PlayerRef player;
    std::optional<Vector3> point;
    int startKValue = 0;
    bool finished = false, followUp = false;
    float progress = 0;
    int frame = 0, length = 0;
    std::optional<Vector3> eye; // from the player, for a portrait that moves along with him
    Animation::SceneTrack track;
    CameraView blendFrom, blendTo; // the start of a track
};

struct CameraState
{
    bool on = false;
    float clock = 0, step = 0; // seconds
    CameraStyle style = CameraStyle::playerPosition;
    CameraShot shot = CameraShot::openPlay;
    CameraView published;
    int kValue = kDefaultKValue;

    SubjectStage subject;
    TargetStage target;
    PlacementStage placement;
    TransitionStage transition;
    CloseUpState closeUp;
    CameraOverride custom;
    PlayerRef debugSubject;

    std::array<int, kCameraParams> params{};
    std::array<int, kCameraStyles> heightLevels{}, zoomLevels{};

    int& param(CameraParam which) { return params[std::size_t(which)]; }
    PlayerRef playerParam(CameraParam which) { return PlayerRef::fromNumber(param(which) - 1); }
};
inline CameraState g_camera;
inline bool g_cameraHasCut = false; // not part of the saved state

inline constexpr int kNeutralStyleLevel = 5;

void CAMERA_setSubject(const SubjectChoice& choice);
void CAMERA_setTarget(const TargetChoice& choice);
void CAMERA_setPlacement(const PlacementChoice& choice, ShotChange how);
void CAMERA_setTransition(const TransitionChoice& choice, ShotChange how);
// Selects the stages of a shot in the current style.
void CAMERA_buildShot(CameraShot shot, ShotChange how);

// Each reads the result of the stage before it and writes its own.
void CAMERA_updateSubject();
void CAMERA_updateTarget();
void CAMERA_updatePlacement();
void CAMERA_updateTransition();

// Returns the view of an entry as PlacementMode::mirrorByPossession shows it.
CameraView CAMERA_viewByPossession(int entry);
// Returns the view of a mode that needs no library entry, or nothing if the previous view is to stay.
std::optional<CameraView> CAMERA_computePlacement(PlacementMode mode);
CameraView CAMERA_viewOnTrack(Animation::SceneTrack& track, float time);
void CAMERA_applyStyleLevels(CameraView& view);
// Makes the camera follow slowly for a while, because the ball has changed hands and its subject has jumped.
void CAMERA_slowDownChase();
// Shakes the view like a hand-held camera. Draws from the match's 16-bit random generator.
void CAMERA_applyWobble(CameraView& view, bool restart, float strength);

PlayerRef CAMERA_findPlayer(CloseUpSubject kind);
// Prepares a close-up, and returns the mode that will show it: one on a track needs room and a track.
PlacementMode CAMERA_startCloseUp(PlacementMode wanted);
void CAMERA_updateTrackCam(CameraView& view);
void CAMERA_updateProceduralCam(CameraView& view);
