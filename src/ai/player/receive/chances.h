// Whether a player is through on goal, for the rules and the commentary.
#pragma once

#include "match/core/player.h"

// Tells whether the player has the ball or may get it, is in the opponents' half, and is at least as near to
// their goal as any of their outfield players.
bool AI_isInScoringRange(const MatchPlayer& player);
// The same, with their goalkeeper counted too.
bool AI_isInShootingHalf(const MatchPlayer& player);
