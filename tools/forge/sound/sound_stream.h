// Writes sound streams as src/snd/stream/stream.h reads them: music, chants, crowd beds, commentary.
#pragma once

#include "forge/sound/sound_sample.h"
#include "snd/codec/encode.h"

namespace Forge
{

std::vector<std::byte> buildStream(const SoundSample& sound, SndCodec codec = SndCodec::adpcm,
                                   float signalToNoise = kSndClear); // of the LPC codecs

} // namespace Forge
