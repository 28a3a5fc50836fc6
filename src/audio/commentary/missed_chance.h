// Shots that go out of play.
#pragma once

#include "match/core/player.h"

// Speaks if the ball has gone out after a shot.
bool COMMENTARY_sayBallOutAfterShot();
void COMMENTARY_composeMissedChance(const MatchPlayer& shooter);
void COMMENTARY_offerMissLine(PlayerRef shooter); // of a penalty
void COMMENTARY_sayShootoutMiss();

// The following are also for shots that hit the frame of the goal.
enum class MissClass
{
    near,
    bad,
    other
};
// What has led to the chance, for slot 2.
void COMMENTARY_offerAttack(const MatchPlayer& shooter, MissClass kind);
// How the score stands for a side that has missed, for slot 4, and what the miss may cost, for slot 5.
void COMMENTARY_offerMissConsequences(const MatchPlayer& shooter, MissClass kind);
