// The shoulder duel: a defender runs beside the dribbler, works his way round him and takes the ball.
#pragma once

#include "anim/bank/sequence.h"
#include "match/core/player.h"

void AITASK_startTackleJostle(MatchPlayer& tackler, MatchPlayer& target);
// Makes the loser of a contest for the ball play the second move of the sequence's chain, and keeps him out
// of play until that move ends.
void AI_startContestFall(MatchPlayer& player, const Animation::Sequence& sequence);
