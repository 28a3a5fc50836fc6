// The match's entry into rendering: loads the scene, draws each picture and tears everything down. With the
// match set-up filled (kits.h, scene_setup.h), a match goes:
//
//     RM_loadScene();
//     System::AsynchLoader::get().loadAll();
//     if (RM_init())
//         … RM_updateScene(fraction); RM_render(); … // in each frame
//     RM_exit();
#pragma once

#include "render/frame/projection.h"

#include <optional>

// Asks the loader for the scene and for the files of its modules.
void RM_loadScene();
// Builds the scene from the loaded files. Returns false, with a message, if its file is missing or damaged.
bool RM_init();
bool RM_hasScene(); // from a successful RM_init until RM_exit
// Draws the match into the open frame.
void RM_render();
void RM_exit();

// What COMM_SHOW_PERFORMANCE shows of the link to other machines. The link sets the function, which returns
// nothing while no other machine takes part.
struct RMLinkFigures
{
    int roundTrip, oneWay; // milliseconds
    int packetsPerSecond;  // sent
};
inline std::optional<RMLinkFigures> (*gLinkFiguresHook)() = [] { return std::optional<RMLinkFigures>(); };

// Call after changing a scene variable that a file's name is made of. The next picture loads the file.
void RM_requestSceneReload();
void RM_reloadSceneNow();

// Returns the render camera's perspective, with clip distances that the depth buffer can resolve.
Perspective RM_getPerspective();
