// Fills the match set-up (render/scene/match_setup.h) at match entry, after its kits (kits.h): stadium,
// light, people, pitch, nets, ball, banners and crowd.
#pragma once

#include "match/pitch/conditions.h"
#include "render/scene/match_setup.h"

#include <string_view>

inline constexpr int kOfficialsSide = 2; // in ScenePlayer::side

// Returns the setting if it exists. For settings that override a choice of the looks.
int RM_settingOr(std::string_view name, int otherwise);

// Returns a seed for random numbers that only concern the looks. The match's own numbers decide it, and stay
// as they are.
std::uint32_t RM_getLooksSeed();

// Returns what the scene's files call this light and weather.
LightCode RM_lightCodeOf(const MatchConditions& conditions);

// The simulation must have been entered.
void RM_setupPitchAndCrowd();
