// Advances the fades, envelopes, tremolo and vibrato of all playing sounds. The mixing thread calls
// SND_voiceTick once for every 10 ms of output.
#pragma once

#include "snd/voice/voice.h"

void SND_voiceTick();
// Starts the envelope's segment that leads from the voice's current level to this point.
void SND_startEnvelopePoint(SndVoice& voice, std::size_t point);
