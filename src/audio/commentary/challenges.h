// Collects the events of a challenge into one record (state.h), from which fouls.h speaks. Also answers the
// cues that the flow, the computer's manager and the offside rule post for the commentary.
#pragma once

#include "match/core/events.h"

void COMMENTARY_onChallengeEvent(GameEvent event, const EventPayload& payload);
void COMMENTARY_onRefereeSignal(const CueEvent& cue);
void COMMENTARY_resetChallenge(); // at a period start
