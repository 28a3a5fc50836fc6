// Paints the players' names and numbers into textures, in their teams' fonts and their kits' colours.
#pragma once

#include "render/people/team_fonts.h"
#include "render/scene/model_set.h"

inline constexpr int kTeamFont = -1; // in place of a font's handle: the font of the player's team

// Once the scene is initialised.
void RMPLAYER_updateAllKitText();
// After the person in a record has changed. `index` is the record's, 0 to 24.
void RMPLAYER_updateKitTextWithFont(int index, const ScenePlayer& person, int font);
// Paints the text again and binds the kit's page anew, after a cut-scene has dressed the person otherwise.
void RMPLAYER_refreshPlayerText(int index);

// For the player module: gives a player his three textures, and shows everybody without any text.
void RMPLAYER_initKitText(SGR::ModelSet& set, int index, const ScenePlayer& person);

// Returns the UTF-8 name as a shirt shows it: without a leading initial, and in capitals. Beyond a to z, the
// settings TOUPPER/XXXX give each character's capital.
std::u16string RMPLAYER_shirtName(std::string_view name);
