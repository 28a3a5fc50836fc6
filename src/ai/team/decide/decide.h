// The computer's choice of what a player does with the ball. Every option gets a score and the best one is
// played. The work is spread over three calls, one a frame, from the reception and shielding tasks.
#pragma once

#include "ai/team/decide/state.h"
#include "match/core/player.h"

enum class Decision
{
    dribble,   // he runs in the direction of Match::decision.dribble
    kickOrWait // a kick has been planned, or nothing has been decided yet
};

// With a `touchCount` of at most 1 the options are those of a first touch. Unless he is `attacking`, a player
// keeps to the kick that he has chosen and decides nothing new. `contestPartner` is the
// opponent who goes for the same ball, if any.
Decision CPUAI_decide(MatchPlayer& player, bool attacking, int touchCount, PlayerRef contestPartner);
