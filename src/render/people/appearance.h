// Dresses the 25 people of the match set-up: fills a person's record with kit parts, head, hair, name and
// height from the team sheets. The set-up calls it at match entry, and the scene update after a substitution.
#pragma once

#include "render/scene/match_setup.h"

#include <string>

struct TeamSheetPlayer;

// The record's side and index must be set, and so must the set-up's kits. Asks for a scene reload.
void RM_buildPlayerAppearance(ScenePlayer& person);
// Fills the record of a player with what his team sheet says. The side must be set, and whether he keeps
// goal.
void RM_dressFromSheet(ScenePlayer& person, const TeamSheetPlayer& listed);
// Sets the height scale from the record's height in centimetres.
void RM_computeBodyScale(ScenePlayer& person);
// Returns the name of the font file for a kit's font number. Unknown numbers give the last font.
std::string RM_kitFontFile(int font);
