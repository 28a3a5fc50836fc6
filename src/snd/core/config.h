// How the library plays: asked for, edited and handed back by the host before SND_startup.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

class Loudspeaker;

struct SndOutputConfig
{
    // What the machine can do; not to be changed.
    int lowestRate = 11025, highestRate = 48000, mostChannels = 2, mostVoices = 128;

    int rate = 44100; // Hz
    int channels = 2; // 1, 2, 4 or 6
    int voices = 32;
    int bankSlots = 16;
    int streams = 16;
    int resampleQuality = 25; // 0..100, above 49 is cubic
    bool stealEqual = true;   // a new voice may take the place of one of its own priority
    float controlPeriod = 20; // ms from one control tick to the next, 10..100
    std::uint32_t randomSeed = 0;
    std::function<std::unique_ptr<Loudspeaker>(int rate, int channels)> openLoudspeaker;
};

SndOutputConfig SND_initOutputConfig();
// Brings what is out of range back into it. While the library runs only the resampling quality changes.
void SND_setOutputConfig(const SndOutputConfig& config);
const SndOutputConfig& SND_outputConfig(); // as it holds
