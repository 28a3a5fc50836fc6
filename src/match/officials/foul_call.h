// The referee's behaviours that stop play for a foul or an offside and that send a player off. Each call runs
// one step, on the foul that match().foul records.
#pragma once

void REFEREE_callFoul();
void REFEREE_callOffside();
void REFEREE_sendOff();
