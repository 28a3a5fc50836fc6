// The positions of both teams during a penalty kick: six players of each line up around the penalty area, and
// nobody stands inside it. Only slots.cpp calls this.
#pragma once

#include "ai/team/formation/formation.h"

std::array<SlotPositions, 2> FORMATION_placeForPenalty(); // at the goal in whose half the ball lies
