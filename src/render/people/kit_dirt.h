// The dirt on the players' kits. Falls and tackles soil one of eight areas; each shows one of three stains,
// at first faintly. The state lies in the player's scene record, so that replays can keep it.
#pragma once

#include "render/scene/match_setup.h"

namespace SGR
{
struct ModelSet;
}

using KitDirt = std::uint32_t[8]; // by area; ScenePlayer holds one

void KITDIRT_clear(KitDirt& dirt);
// Soils an area that chance chooses.
void KITDIRT_addDirt(KitDirt& dirt);
// Shows the stains on the person's models.
void KITDIRT_apply(SGR::ModelSet& set, const KitDirt& dirt);
// At match entry: listens to what soils a kit, and seeds the dirt's own random numbers.
void KITDIRT_registerEvents(std::uint32_t seed);

// The dirt of all people at one moment, for replays.
using KitDirtState = std::array<std::array<std::uint8_t, std::extent_v<KitDirt>>, kScenePeople>;
constexpr std::uint8_t kHighestStain = 2 << 2 | 2; // of a KitDirtState's numbers
KitDirtState KITDIRT_copy();
void KITDIRT_show(const KitDirtState& state);
