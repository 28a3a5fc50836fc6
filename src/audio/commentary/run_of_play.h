// Follows the ball between the big moments: who has it, for how long and how far he carries it. Also speaks
// the players' names.
#pragma once

#include "match/core/events.h"

// Once a step. The first runs before everything else of the commentary, the second after it.
void COMMENTARY_trackPossession();
void COMMENTARY_updatePlay();
void COMMENTARY_sayLongShot(const PlayEvent& kick);

// Names the player, unless he or somebody else has just been named. `force` is for players in a good
// position, whose name is spoken with emphasis near the goal. Nothing may depend on whether he was named.
void COMMENTARY_sayPlayerName(const MatchPlayer& player, bool force);
void COMMENTARY_onNameQueued(); // the speech begins with the name that was asked for last

// Mentions what a star player is known for. Returns false if nothing was said.
enum class StarAttribute
{
    shotPower,
    tackling,
    passing,
    heading,
    pace
};
bool COMMENTARY_sayStarAttribute(StarAttribute attribute, const MatchPlayer& player);
// A pass from the wing into the middle.
bool COMMENTARY_sayPassLine(const MatchPlayer& passer, const MatchPlayer& receiver);

void COMMENTARY_clearAttack(); // the attack is over: forgets what led to it, and whose run it was
