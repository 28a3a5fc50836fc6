// What the presentation tells the renderer about the picture that is drawn, and the calls that the renderer
// makes into the presentation, which lies above it (pres/picture_hooks.cpp).
#pragma once

#include "match/core/presentation.h"
#include "render/match/camera_view.h"
#include "render/match/frame_state.h"

struct ShownPicture
{
    // Of the match camera; nothing while it is off.
    std::optional<CameraView> view; // as the last step has left it
    std::optional<CameraShot> shot;
    std::optional<CameraStyle> style;

    int kValue = kDefaultKValue;     // camera_view.h
    std::optional<StatePair> replay; // what a replay shows; nothing in the live match
    bool sameHeight = false;         // everybody is drawn equally tall, and not at his own height
};
inline ShownPicture gPicture;

struct PictureHooks
{
    // Fills the record. RM_updateScene calls it for each picture, and the scene when its choice of files
    // depends on the camera.
    void (*describe)(ShownPicture& picture) = [](ShownPicture&) {};
    // Somebody else has taken this record of the match set-up: a name may need new letters.
    void (*nameChanged)(int record) = [](int) {};
    // Sets ball.bEnableHUD and ball.transformHUD of the match set-up, once in each picture.
    void (*placeAimMarker)() = [] {};
    // Draws over the finished scene.
    void (*drawOverScene)() = [] {};
};
inline PictureHooks RM_hooks;
