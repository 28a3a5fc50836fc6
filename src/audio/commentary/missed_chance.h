// Shots that go out of play.
#pragma once

#include "match/core/player.h"

// Speaks if the ball has gone out after a shot.
bool COMMENTARY_sayBallOutAfterShot();
void COMMENTARY_composeMissedChance(const MatchPlayer& shooter);
void COMMENTARY_offerMissLine(PlayerRef shooter); // of a penalty
void COMMENTARY_sayShootoutMiss();

// How the score stands for a side that has missed, for slot 4, and what the miss may cost, for slot 5.
enum class MissClass
{
    near,
    bad,
    other
};
void COMMENTARY_offerMissConsequences(const MatchPlayer& shooter, MissClass kind);
