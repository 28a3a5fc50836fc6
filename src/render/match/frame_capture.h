// The simulation runs at 60 steps a second, but a picture falls between two steps. This file keeps the last
// two steps with their camera views, and interpolates between them. The picture is drawn from these states,
// or from those of a replay, and never from the live match.
#pragma once

#include "render/match/camera_view.h"
#include "render/match/frame_state.h"

// Prepare and release the pose evaluation. The match's animation must be loaded in between.
void RM_openFrameCapture();
void RM_closeFrameCapture();

// Stores the live match and the camera's view (null while it is off) as the newer state, and returns that
// state. After a cut it replaces both states, so that nothing is interpolated across it.
const ReplayFrameState& RM_captureFrameState(const CameraView* view, bool cut);
// Makes the next capture do as after a cut.
void RM_requestCacheDuplicate();
// The hook writes the goal nets' part of each captured state. Null is ignored.
void RM_setNetCaptureHook(void (*hook)(ReplayFrameState::NetState& nets));

// Sets how far the picture lies between the two live states, in 65536ths of a step.
void RM_setRenderFraction(std::int32_t fraction);
// Returns the replay's position during playback, and otherwise the two live states.
StatePair RM_chooseStates();
// Returns the moment that is shown, in frames of the match clock. It stands still in a pause and runs back in
// a replay that does.
double RM_getShownFrame();

// Returns nothing if the camera was off when the states were captured.
std::optional<CameraView> RM_interpolateCamera();

struct InterpolatedScene
{
    Vector3 ballPosition; // of its lowest point
    Quaternion ballOrientation;
    std::array<Vector3, ReplayFrameState::kActors> positions;
};
InterpolatedScene RM_interpolateScene(const StatePair& states);

// Returns the actor's pose at the rendered moment, relative to its position.
Animation::Pose RM_evaluatePose(int actor, bool faceAndHands);
// Inputs of a blend with a smaller share than this are left out of poses. Ignores values outside 0 to 1.
void RM_setPoseBlend(float threshold);
// Returns the actor's speed in the rendered step, in units per frame.
float RM_getActorSpeed(int actor);
