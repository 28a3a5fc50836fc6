// What changes in a sound while it plays: ramps, envelopes, tremolo and vibrato move on by a tick for every
// 10 ms of output. The mixing thread calls this.
#pragma once

#include "snd/voice/voice.h"

void SND_voiceTick();
// Sets out for a point of the envelope from the level that it has.
void SND_startEnvelopePoint(SndVoice& voice, std::size_t point);
