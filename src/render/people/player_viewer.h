// Shows players of the two team sheets in a view port over the menus. They stand, idle and look around, and
// one is visible at a time. The viewer uses the match set-up and the match's animation, so it must be closed
// before a match is entered. No screen opens it yet; `lab viewer` does.
//
//     if (FEVIEW_init(players) && FEVIEW_loadScene())
//         … FEVIEW_render(); … // inside each frame, over the menu's background
//     FEVIEW_shutdown();
#pragma once

#include "render/frame/renderer.h"
#include "system/vector.h"

#include <span>

struct ViewedPlayer
{
    int side = 0, place = 0; // in the team sheet, which must be filled
};
inline constexpr int kMostViewedOfSide = 2; // further ones are left out

// Returns false if the animation cannot be loaded.
bool FEVIEW_init(std::span<const ViewedPlayer> players);
// Loads the scene and shows the first player. When it is loaded already, loads the files that the players'
// changed records need. Returns false, with a message, if the scene's file is missing or damaged.
bool FEVIEW_loadScene();
void FEVIEW_render();
ScreenRect FEVIEW_getPlaceOnScreen();
void FEVIEW_showOnly(int player); // by his number in the list that FEVIEW_init was given
void FEVIEW_shutdown();

// What the players look at. It changes every few seconds.
Vector3 FEVIEW_getLookTarget();
