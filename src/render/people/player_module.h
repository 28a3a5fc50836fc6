// The render module of the 25 people. The scene calls RMPLAYER_init and RMPLAYER_render for each of them; it
// poses the bodies, places their shadows and lights them. The render driver calls the functions below.
#pragma once

#include "render/scene/model_set.h"

// At scene load: binds the levels of detail to the render configuration.
void RMPLAYER_bindConfig();
// In each frame, before and after the scene is drawn.
void RMPLAYER_beginFrame();
void RMPLAYER_drawDebug();

// Shows the record's dirt on the person's kit.
void RMPLAYER_applyKitDirt(const ScenePlayer& person, int index);
void RMPLAYER_resetKitDirt(); // of everybody
