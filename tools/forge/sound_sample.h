// Samples for banks: read from WAV files, or made from a few words, so that the game's small sounds lie in
// its sources as text.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Forge
{

struct SoundSample
{
    int rate = 0;
    std::vector<std::vector<std::int16_t>> channels;
    std::size_t length() const { return channels.empty() ? 0 : channels[0].size(); }
};

// 16-bit PCM with one to six channels. Throws Forge::Error.
SoundSample readWav(std::span<const std::byte> file, std::string_view name);

// One part of a made sound: a tone that glides, or a band of noise, that swells and dies away. Seconds, Hz,
// and levels of 0 to 1.
struct SoundPart
{
    bool noise = false;
    double from = 440, to = 0; // a tone's glide, or the band; `to` 0: the tone stays
    double overtones = 0;      // each is so many times as loud as the one below
    double level = 0.5;
    double begin = 0, attack = 0.002, decay = 0; // to a third; 0 does not die away
};
SoundSample makeSample(int rate, double seconds, std::span<const SoundPart> parts);

// Where pieces of the sample can be repeated or left out without a break, as the engine's time-scaler reads
// it: with these its tempo can change.
std::vector<std::byte> findTimeMarks(const SoundSample& sample);

} // namespace Forge
