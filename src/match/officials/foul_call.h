// The referee's behaviours that stop play for a foul or an offside and that send a player off. Each call of
// the first three runs one step; the first two judge the foul that match().foul records.
#pragma once

#include "match/core/refs.h"

void REFEREE_callFoul();
void REFEREE_callOffside();
void REFEREE_sendOff();          // takes one player off the pitch who has been shown a red card
PlayerRef REFEREE_findSentOff(); // returns such a player who is still on the pitch, or none
// Books whoever committed a foul after which advantage was played. Called when play stops, or before the
// next such foul is noted.
void REFEREE_showOwedCard();
