// The output configuration. The host gets it from SND_initOutputConfig, edits it and sets it before
// SND_startup.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

class Loudspeaker;

struct SndOutputConfig
{
    // The machine's limits; read-only.
    int lowestRate = 11025, highestRate = 48000, mostChannels = 2, mostVoices = 128;

    int rate = 44100; // Hz
    int channels = 2; // 1, 2, 4 or 6
    int voices = 32;
    int deviceVoices = 0; // see snd/device/device_voice.h
    // In order of preference; the flags are those of snd/codec/header.h. This is the mixer; 0x91 and 0x92 are
    // device voices, preloaded and streamed.
    std::vector<std::uint16_t> outputKinds = {0x24};
    int bankSlots = 16;
    int streams = 16;
    int resampleQuality = 25; // 0..100, above 49 is cubic
    bool stealEqual = true;   // a new voice may steal one of equal priority
    float controlPeriod = 20; // ms from one control tick to the next, 10..100
    std::uint32_t randomSeed = 0;
    std::function<std::unique_ptr<Loudspeaker>(int rate, int channels)> openLoudspeaker;
};

SndOutputConfig SND_initOutputConfig();
// Values out of range are clamped. While the library is running, only the resampling quality can be changed.
void SND_setOutputConfig(const SndOutputConfig& config);
const SndOutputConfig& SND_outputConfig(); // the configuration in effect
