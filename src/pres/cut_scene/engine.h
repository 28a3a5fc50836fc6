// Plays cut-scenes with the match's own players: walk-outs, celebrations, cards, injuries. The match's flow
// chooses a script, loads it and starts it; meanwhile the match is frozen. It runs in the match's step, with
// or without a screen. The scenes are written in content/scenes.
#pragma once

#include "match/core/presentation.h"
#include "pres/cut_scene/scene_file.h"
#include "render/match/camera_view.h"

#include <optional>
#include <span>
#include <string>

// Fill the match's hooks, and empty them again. Call at match entry and at the match's end.
void NIS_createEngine();
void NIS_destroyEngine();

// Call once a step.
void NIS_update();

CutSceneState NIS_getState();
// Prepares the script. Returns false if another one is busy, or if there is no such script.
bool NIS_queueScript(const CutSceneEntry& script);
// Starts the script that is ready, and freezes the match. With `hold` it begins anew until NIS_stop() is
// called.
bool NIS_forceStart(bool hold);
void NIS_stop();
// Takes back all that a scene does to the match and its picture. The engine calls it whichever way a scene
// ends: by its last shot, a skip or the end of the match. The match's flow then sets the camera and the
// recorder for what follows, and the next restart puts the players into their places.
void NIS_restorePlayers();

// Returns nothing while no scene plays.
std::optional<CameraView> NIS_cameraView();
// Tells whether the last shot, which may be over, is to show everybody at the same height.
bool NIS_hasSameHeight();

// What is on, for checks: the script, the shot, and the frame within it.
struct SceneMoment
{
    std::string script, shot;
    int frame = 0;
    std::span<const ScenePerson> people; // as the shot wants them
    std::vector<int> cast;        // numbers of their bodies (MatchActors); -1 for a role without a person
    int watched = kNoScenePerson; // the one whom the camera follows
    int side = 0;                 // that the scene is about
};
SceneMoment NIS_currentMoment();
// Shows the names of script and shot in the frame that is being drawn. Does nothing while no scene plays.
void NIS_printNames();
