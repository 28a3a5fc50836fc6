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

// Neither the end of a sample nor the way back to the start of its loop is to click: the last 5 ms fade out,
// or go over into what comes before the loop.
void endInSilence(SoundSample& sample);
// What lies behind the loop is never heard, and goes.
void joinLoop(SoundSample& sample, std::size_t first, std::size_t last);

// Where pieces of the sample can be repeated or left out without a break, as the engine's time-scaler reads
// it: with these its tempo can change.
std::vector<std::byte> findTimeMarks(const SoundSample& sample);

} // namespace Forge
