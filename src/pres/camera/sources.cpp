#include "pres/camera/sources.h"

#include "pres/cut_scene/engine.h"
#include "pres/replay/director.h"
#include "pres/replay/replay_store.h"

std::optional<ReplayedBall> CAMERA_replayedBall()
{
    const std::optional<StatePair> states = REPLAY_getPlayback();
    if (!states)
        return {};
    const auto& [older, newer, fraction] = *states;
    const int team = newer.holder.team;
    return ReplayedBall{older.ballPosition + (newer.ballPosition - older.ballPosition) * fraction,
                        team < 0 ? std::nullopt : std::optional(team)};
}

DirectorFocus CAMERA_directorFocus()
{
    return {HIGHLIGHT_replayTarget(), HIGHLIGHT_followsKeeper()};
}

std::optional<CameraView> CAMERA_sceneView()
{
    return NIS_cameraView();
}
