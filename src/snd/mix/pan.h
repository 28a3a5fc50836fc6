// Panning: the gain of each output channel for a sound that comes from a given direction.
#pragma once

#include "snd/codec/header.h"

using SndGains = std::array<float, kSndChannels>;

// For 1, 2, 4 or 6 channels, ordered clockwise around the listener from the front. The sixth is the
// low-frequency channel and takes no part in panning.
void SND_buildPanTables(int outputChannels);
SndGains SND_panGains(SndAngle azimuth);

// Returns the gains for one channel of a sample. A sample with more channels than the output is mixed down.
SndGains SND_channelGains(int sampleChannels, int channel, SndAngle azimuth, int outputChannels);
