// Samples as sound streams (snd/stream/stream.h): music, chants, crowd beds, commentary.
#pragma once

#include "forge/sound/sound_sample.h"
<<<<<<< HEAD
#include "snd/codec/encode.h"
=======
#include "snd/stream/writer.h"
>>>>>>> 6d6b7bd (Music: five songs made from notes, music while a match loads, the jukebox with the player's own files, and their screen)

namespace Forge
{

<<<<<<< HEAD
std::vector<std::byte> buildStream(const SoundSample& sound, SndCodec codec = SndCodec::adpcm,
                                   float signalToNoise = kSndClear); // of the LPC codecs
=======
inline std::vector<std::byte> buildStream(const SoundSample& sound, SndCodec codec = SndCodec::adpcm)
{
    return SND_writeStream(sound.rate, sound.channels, codec);
}
>>>>>>> 6d6b7bd (Music: five songs made from notes, music while a match loads, the jukebox with the player's own files, and their screen)

} // namespace Forge
