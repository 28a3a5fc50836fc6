// Writes sound banks as src/snd/bank reads them.
#pragma once

#include "forge/sound/sound_sample.h"
#include "snd/codec/header.h"

#include <optional>

namespace Forge
{

struct BankSample
{
    SoundSample sound;
    SndCodec codec = SndCodec::adpcm;
    int loopStart = -1, loopEnd = -1; // samples, both within the loop
    bool scalable = false;            // its tempo can change
};

// A number for a tag of the header: snd/codec/header.cpp knows what each means.
struct BankTag
{
    int tag;
    std::int32_t value;
};
struct BankLayer
{
    std::size_t sample; // of the bank
    std::vector<BankTag> tags;
    std::vector<SndEnvelopePoint> envelope;
    std::vector<std::int8_t> vibrato, tremolo;
};
using BankSound = std::vector<BankLayer>;

std::vector<std::byte> buildBank(std::span<const BankSample> samples, std::span<const BankSound> sounds);

} // namespace Forge
