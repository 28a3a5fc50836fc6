// The ball against the players' bodies: a ball that flies or rolls into one of a player's capsules
// (body_parts.h) rebounds from it.
#pragma once

#include "match/ball/kick.h"
#include "match/core/player.h"

// A rebound that is not steered in any direction.
inline constexpr KickAssistance kPlainRebound = {.tolerance = 1, .otherHeading = 1, .maxRise = 30};

// Tests the ball's movement in this frame against the player's pose, and lets it rebound from the part that
// it meets first. Returns whether it did. A ball that rebounds has no possessor. `scale` multiplies
// the rebound as often as the steering applies.
bool BODY_ballHitsPlayer(MatchPlayer& player, const KickAssistance& steering = kPlainRebound,
                         float scale = 1);
// Tests all players, once a frame after the ball has moved. Returns whether one was struck.
bool BODY_checkBallContacts();
// Returns the distance within which the ball can strike the player.
int BODY_reachRadius(const MatchPlayer& player);
// Lets the ball pass through all players for at least that many frames.
void BODY_setNoStrikeFrames(int frames);
