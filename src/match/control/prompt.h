// Hints that name the buttons for a move, shown while a human tries it.
#pragma once

#include "match/core/player.h"

#include <string_view>

// Replaces the match's ControlPrompt. Texts are cut to 71 characters; the duration is in frames.
void AI_showPrompt(std::string_view text, int duration);

// Each shows its prompt if the buttons that it names are held.
bool POWERUP_showSecondDefenderPrompt(const MatchPlayer& player); // returns whether they are
void POWERUP_showGoalieCatchPrompt(const MatchPlayer& player);
void POWERUP_showGoaliePunchPrompt(const MatchPlayer& player);
