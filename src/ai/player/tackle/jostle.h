// Two opponents locked body against body (Task::jostleTest): a player and his marker away from the ball, or a
// shielding player and his challenger while the ball is trapped or passed out of the contact.
#pragma once

#include "match/core/player.h"

bool AI_canStartJostleTest(const MatchPlayer& player);
// Puts both into Task::jostleTest.
void AI_startJostleTest(MatchPlayer& player, MatchPlayer& marker);
// Tells whether the player is in that task and leaning on his opponent, so that he takes a pass where he
// stands: at AI_getShieldTrapPoint(), with AI_startShieldTrap().
bool AI_isLockedInJostle(const MatchPlayer& player);
// Makes such a player trap the ball that arrives after that many frames, and shield it.
void AI_startShieldTrap(MatchPlayer& player, int arrivalFrames);
// Returns the player to ordinary running and to open play.
void AI_endContact(MatchPlayer& player);
