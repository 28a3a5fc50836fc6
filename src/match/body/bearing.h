// How a player carries himself, whatever his task: where he looks, which idles he plays, whether he limps.
#pragma once

#include "match/core/player.h"

// Turns the head to a point of interest, and tells the actor which turns and idles suit the situation.
void PLAYER_updateHeadTracking(MatchPlayer& player);
// Makes an injured player limp instead of walking or running, and a fit one stop limping.
void PLAYER_updateInjuredWalk(const MatchPlayer& player);
