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

// A person's light is kept for a second frame. This has all lights worked out anew, as after a camera cut.
void RMPLAYER_forgetLights();

// Returns the factor by which the person's model is drawn taller: his own, except in scenes that show
// everybody at the same height.
float RMPLAYER_getHeightScale(const ScenePlayer& person);

enum class BodyDetail
{
    high,
    medium,
    low,
    superLow,
    none
};
// `index` is the person's record, 0 to 24. The set is null unless a scene with this person is initialised.
SGR::ModelSet* RMPLAYER_getModelSet(int index);
BodyDetail RMPLAYER_getBodyDetail(int index);
