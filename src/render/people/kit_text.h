// Paints the players' names and numbers into textures, in their teams' fonts and their kits' colours.
#pragma once

#include "render/scene/model_set.h"

inline constexpr int kTeamFont = -1; // in place of a font's handle: the font of the player's team

// At scene load, once the kits are set up: asks the loader for the two teams' fonts.
void RMPLAYER_loadTeamFonts();
void RMPLAYER_freeTeamFonts();

// Once the scene is initialised.
void RMPLAYER_updateAllKitText();
// After the person in a record has changed. `index` is the record's, 0 to 24.
void RMPLAYER_updateKitTextWithFont(int index, const ScenePlayer& person, int font);
