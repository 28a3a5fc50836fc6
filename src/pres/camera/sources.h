// What the camera reads from the replay store, the highlight director and the cut-scene engine.
#pragma once

#include "render/match/camera_view.h"

#include <optional>

struct ReplayedBall
{
    Vector3 position;
    std::optional<int> holderTeam;
};
// Returns the ball at the playback position, or nothing if no frames are decoded there.
std::optional<ReplayedBall> CAMERA_replayedBall();

struct DirectorFocus
{
    Vector3 point;
    bool followsKeeper = false; // the close views then stand on the opposite side
};
DirectorFocus CAMERA_directorFocus();

// Returns the view of the cut-scene that is playing, or nothing.
std::optional<CameraView> CAMERA_sceneView();
