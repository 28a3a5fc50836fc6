// Winning the ball from an opponent.
#pragma once

#include "match/core/player.h"

// Tells whether the player may challenge for the ball. Despite the name it is true when NO keeper holds it.
bool AI_keeperInPossession(const MatchPlayer& player);
