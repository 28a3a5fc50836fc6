// Samples as sound streams (snd/stream/stream.h): music, chants, crowd beds, commentary.
#pragma once

#include "forge/sound/sound_sample.h"
#include "snd/stream/writer.h"

namespace Forge
{

inline std::vector<std::byte> buildStream(const SoundSample& sound, SndCodec codec = SndCodec::adpcm,
                                          float signalToNoise = kSndClear) // of the LPC codecs
{
    return SND_writeStream(sound.rate, sound.channels, codec, signalToNoise);
}

} // namespace Forge
