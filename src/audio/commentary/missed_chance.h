// Shots that go out of play.
#pragma once

#include "match/core/player.h"

// Speaks if the ball has gone out after a shot.
bool COMMENTARY_sayBallOutAfterShot();
void COMMENTARY_composeMissedChance(const MatchPlayer& shooter);
void COMMENTARY_offerMissLine(PlayerRef shooter); // of a penalty
void COMMENTARY_sayShootoutMiss();
