// Championships at moments that are worth looking at, and tournaments half-way, for the screens of a season.
#pragma once

#include "tm/season/match_type.h"

#include <array>
#include <string_view>

namespace Lab
{

inline constexpr std::array<std::string_view, 10> kSeasonMoments = {
    "new", "qualifying", "finals", "final", "out", "lost", "won", "league", "cup", "groups"};

// Takes the place of whatever competition runs. False for an unknown moment.
bool enterSeason(std::string_view moment);

// Puts a saved season into the save folder, as if it had been played before.
void writeSavedSeason();

// Lets the sides of people win their matches until one of this kind comes. False if the season ends before.
bool winUntil(MatchType kind);
void winAll();

// Two starters of the side of people that plays next can't play: one is hurt, the other is suspended.
void loseTwoPlayers();

} // namespace Lab
