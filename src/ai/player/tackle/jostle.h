// The contest of a player and his marker, shoulder to shoulder.
#pragma once

#include "match/core/player.h"

bool AI_canStartJostleTest(const MatchPlayer& player);
// Puts both into Task::jostleTest.
void AI_startJostleTest(MatchPlayer& player, MatchPlayer& marker);
