// Observes the play between the major events: who has the ball, for how long, and how far he carries it. Also
// speaks the players' names.
#pragma once

#include "match/core/events.h"

// Called in each step: the first function before all other parts of the commentary, the second after them.
void COMMENTARY_trackPossession();
void COMMENTARY_updatePlay();
void COMMENTARY_sayLongShot(const PlayEvent& kick);

// Speaks the player's name, unless he or somebody else has just been named. `force` is for players in a good
// position; near the goal their names are emphasised. The match must not depend on whether a name was spoken.
void COMMENTARY_sayPlayerName(const MatchPlayer& player, bool force);
void COMMENTARY_onNameQueued(); // called when the last requested name begins to be spoken

// Speaks about what a star player is known for. Returns false if nothing was said.
enum class StarAttribute
{
    shotPower,
    tackling,
    passing,
    heading,
    pace
};
bool COMMENTARY_sayStarAttribute(StarAttribute attribute, const MatchPlayer& player);
// Speaks about a pass from the wing into the middle.
bool COMMENTARY_sayPassLine(const MatchPlayer& passer, const MatchPlayer& receiver);

void COMMENTARY_clearAttack(); // forgets what led to the attack and whose run it was, when the attack is over
