// Takes voices for a sound, sets them up from what its header and the caller say, and starts them. Callers
// hold the mixer lock. Each returns the sound's handle, or an error with nothing started.
#pragma once

#include "snd/codec/header.h"

class SndStreamQueue;

int SND_randomSpread(int range); // -range..range - 1

// A layer of a bank sound, `cents` above what its header says.
int SND_startSample(const SndSampleHeader& header, const SndPlayParams& parameters, int cents, int bank);
// A stream's voices are never stolen. Queue and setup stay until they have stopped.
int SND_startStreamVoice(SndStreamQueue& queue, const SndStreamFormat& format, const SndVoiceSetup& setup,
                         const SndPlayParams& parameters);
