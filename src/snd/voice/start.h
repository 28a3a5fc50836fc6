// Allocates voices for a sound, sets them up from its header and the caller's parameters, and starts them.
// Callers hold the mixer lock. The start functions return the sound's handle, or an error if nothing was
// started.
#pragma once

#include "snd/codec/source.h"

class SndStreamQueue;

int SND_randomSpread(int range); // -range..range - 1

// Returns the next of the configured output kinds that may play a sound, or 0 after the last. `outputs` are
// the kinds to which the sound restricts itself. Of a kind's flags only those that the sound allows are left.
std::uint16_t SND_nextOutputKind(std::size_t& next, std::uint16_t outputs, int channels);
SndSourceSetup SND_sourceOf(const SndSampleHeader& header, std::size_t channel);

// Starts one layer of a bank sound, transposed by `cents`.
int SND_startSample(const SndSampleHeader& header, const SndPlayParams& parameters, int cents, int bank);
// Starts a stream's voices, which are never stolen. `queue` and `setup` must outlive them.
int SND_startStreamVoice(SndStreamQueue& queue, const SndStreamFormat& format, const SndVoiceSetup& setup,
                         const SndPlayParams& parameters);
