// Writes sounds as the files that streams play (stream.h).
#pragma once

#include "snd/codec/encode.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// All channels have the same length.
std::vector<std::byte> SND_writeStream(int rate, std::span<const std::vector<std::int16_t>> channels,
                                       SndCodec codec = SndCodec::adpcm,
                                       float signalToNoise = kSndClear); // of the LPC codecs
