// Packs samples in each codec. forge calls it for banks and streams; nothing is encoded while playing.
#pragma once

#include "snd/codec/header.h"

// One channel, in the layout of revision 2 for the LPC codecs and 0 for the others. The LPC codecs spend what
// their streams are planned with: 3.2 bits a sample, or 1.6 for the small one.
std::vector<std::byte> SND_encode(SndCodec codec, std::span<const std::int16_t> samples);
constexpr int SND_revisionOf(SndCodec codec)
{
    return codec == SndCodec::lpc || codec == SndCodec::lpcSmall ? 2 : 0;
}

std::vector<std::byte> SND_encodeAdpcm(std::span<const std::int16_t> samples);
// The noise lies so many dB below the sound. `halfRate` codes every second position of the excitation.
std::vector<std::byte> SND_encodeLpc(std::span<const std::int16_t> samples, float signalToNoise,
                                     bool halfRate);
