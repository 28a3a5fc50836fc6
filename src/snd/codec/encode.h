// Encoders for all codecs. forge calls them for banks and streams; nothing is encoded during play.
#pragma once

#include "snd/codec/header.h"

// Encodes one channel, in the data layout that SND_revisionOf gives. The LPC codecs aim at the bit rate that
// stream buffers are sized for: 3.2 bits a sample, or 1.6 for lpcSmall.
std::vector<std::byte> SND_encode(SndCodec codec, std::span<const std::int16_t> samples);
constexpr int SND_revisionOf(SndCodec codec)
{
    return codec == SndCodec::lpc || codec == SndCodec::lpcSmall ? 2 : 0;
}

std::vector<std::byte> SND_encodeAdpcm(std::span<const std::int16_t> samples);
struct SndLpcData
{
    std::vector<std::byte> bytes;
    std::vector<std::size_t> frames; // where each begins
};
// `signalToNoise` is the wanted ratio in dB. With `halfRate` only every second sample of the excitation is
// coded.
SndLpcData SND_encodeLpc(std::span<const std::int16_t> samples, float signalToNoise, bool halfRate);

// Encodes one channel for a stream, in pieces of this many samples; the last may be shorter. The LPC codecs
// aim at a signal-to-noise ratio in dB; at 40 speech stays clear.
inline constexpr std::size_t kSndPieceSamples = 3024; // whole blocks of every codec
inline constexpr float kSndClear = 40;
std::vector<std::vector<std::byte>> SND_encodePieces(SndCodec codec, std::span<const std::int16_t> samples,
                                                     float signalToNoise = kSndClear);
