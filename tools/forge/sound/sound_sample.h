// Samples for banks: read from WAV files, or made by a recipe (recipe.h).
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

// Neither the end of a sample nor the way back to the start of its loop is to click: the last 5 ms fade out,
// or go over into what comes before the loop.
void endInSilence(SoundSample& sample);
// What lies behind the loop is never heard, and goes.
void joinLoop(SoundSample& sample, std::size_t first, std::size_t last);

// Where pieces of the sample can be repeated or left out without a break, as the engine's time-scaler reads
// it: with these its tempo can change.
std::vector<std::byte> findTimeMarks(const SoundSample& sample);

} // namespace Forge
