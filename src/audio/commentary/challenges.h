// Collects the events of a challenge into one record (state.h), which fouls.h speaks about. Also responds to
// the events that the match's flow, the computer's manager and the offside rule post for the commentary.
#pragma once

#include "match/core/events.h"

void COMMENTARY_onChallengeEvent(GameEvent event, const EventPayload& payload);
void COMMENTARY_onRefereeSignal(const CueEvent& cue);
void COMMENTARY_resetChallenge(); // at the start of a period
