// Writes sound streams as src/snd/stream/stream.h reads them: music, chants, crowd beds, commentary.
#pragma once

#include "forge/sound/sound_sample.h"
#include "snd/codec/header.h"

namespace Forge
{

std::vector<std::byte> buildStream(const SoundSample& sound, SndCodec codec = SndCodec::adpcm);

} // namespace Forge
