// A defender throws himself into the line of a kick that the ball's holder is about to make.
#pragma once

#include "match/core/player.h"

// Starts a blocking move if the kick will pass within the defender's reach. Returns whether it did.
bool AI_tryDefensiveBlock(MatchPlayer& defender);
