// How loud each channel of the output plays a sound from a direction.
#pragma once

#include "snd/codec/header.h"

using SndGains = std::array<float, kSndChannels>;

// For 1, 2, 4 or 6 channels; the sixth is the low one, which directions leave out. The engine's order: around
// the listener from the front over the right.
void SND_buildPanTables(int outputChannels);
SndGains SND_panGains(SndAngle azimuth);

// The same for a channel of a sample. One with more channels than the output has is spread over it.
SndGains SND_channelGains(int sampleChannels, int channel, SndAngle azimuth, int outputChannels);
