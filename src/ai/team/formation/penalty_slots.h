// Where both sides wait while a penalty is taken: six of each round the area, everybody outside it.
// Only slots.cpp asks.
#pragma once

#include "ai/team/formation/formation.h"

std::array<SlotPositions, 2> FORMATION_placeForPenalty(); // at the goal in whose half the ball lies
