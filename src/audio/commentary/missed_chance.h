// Speaks about shots that go out of play.
#pragma once

#include "match/core/player.h"

// Speaks if a shot has just gone out. Returns whether it did.
bool COMMENTARY_sayBallOutAfterShot();
void COMMENTARY_composeMissedChance(const MatchPlayer& shooter);
void COMMENTARY_offerMissLine(PlayerRef shooter); // for a missed penalty
void COMMENTARY_sayShootoutMiss();

// The following functions are also used for shots that hit the frame of the goal.
enum class MissClass
{
    near,
    bad,
    other
};
// Offers phrases for slot 2 (phrase_slots.h) that tell what led to the chance.
void COMMENTARY_offerAttack(const MatchPlayer& shooter, MissClass kind);
// Offers the score for a side that has missed, for slot 4, and the possible consequences of the miss, for
// slot 5.
void COMMENTARY_offerMissConsequences(const MatchPlayer& shooter, MissClass kind);
