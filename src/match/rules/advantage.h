// The advantage rule: after a foul the referee watches for up to a second whether the fouled team is better
// off playing on.
#pragma once

#include "match/core/player.h"

// Runs one step of RefereeBehaviour::watchAdvantage. It ends with the advantage signal or with the foul
// awarded.
void REFEREE_watchAdvantage();

// Called when a player of a team with somebody in an offside position gains the ball, or is about to.
void RULES_onPossession(MatchPlayer& player);
