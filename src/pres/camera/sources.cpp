#include "pres/camera/sources.h"

#include "match/core/match.h"

// Stand-in: waits for the replay store.
std::optional<ReplayedBall> CAMERA_replayedBall()
{
    return {};
}

// Stand-in: waits for the highlight director.
DirectorFocus CAMERA_directorFocus()
{
    return {match().ball.position};
}

// Stand-in: waits for the cut-scene engine.
Animation::SceneTrack* CAMERA_sceneTrack()
{
    return nullptr;
}
