// Reads the five kits of the match set-up, and the colours that they name, from the database.
#pragma once

#include "render/scene/match_setup.h"
#include "system/random.h"

// By colour id, as 0xAARRGGBB. Entry 0 is transparent.
inline std::array<std::uint32_t, 64> KitColourTable;
void RM_loadColourTable();
std::uint32_t RM_getKitColour(int id); // transparent for an id outside the table

// Returns red, green and blue, from 0 to 255, of one of the two kits that officials wear.
Vector3 RM_officialsShirt(int kitId);

// For choices that only change the picture, such as the fall of raindrops. The match never draws from it.
inline Random15 gLooksRandom;

// Clears the whole match set-up and fills its kits. The team sheets must be filled.
void RM_setupKits();
// Fills a cleared record with the team's kit of this type.
void RM_fillKit(int teamId, SceneKit& kit, int type);

inline SceneKit& RM_getKit(SceneKitIndex index)
{
    return gMatchSetup.kit[std::size_t(index)];
}
inline SceneKit& RM_getOutfieldKit(int side)
{
    return RM_getKit(side == 0 ? SceneKitIndex::home : SceneKitIndex::away);
}
