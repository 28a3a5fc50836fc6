// How near somebody is to a goal of his own making.
#pragma once

#include "match/core/player.h"

// He has the ball or may get it, in the other half, and is nearer to their goal than their defence.
bool AI_isInScoringRange(const MatchPlayer& player);
