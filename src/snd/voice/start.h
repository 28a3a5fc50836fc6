// Allocates voices for a sound, sets them up from its header and the caller's parameters, and starts them.
// Callers hold the mixer lock. The start functions return the sound's handle, or an error if nothing was
// started.
#pragma once

#include "snd/codec/header.h"

class SndStreamQueue;

int SND_randomSpread(int range); // -range..range - 1

// Starts one layer of a bank sound, transposed by `cents`.
int SND_startSample(const SndSampleHeader& header, const SndPlayParams& parameters, int cents, int bank);
// Starts a stream's voices, which are never stolen. `queue` and `setup` must outlive them.
int SND_startStreamVoice(SndStreamQueue& queue, const SndStreamFormat& format, const SndVoiceSetup& setup,
                         const SndPlayParams& parameters);
