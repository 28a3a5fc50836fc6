// The mixer, which sums all voices into the output. Here a voice is one channel of a sound: a chain of stages
// and a gain for each output channel. To avoid clicks, gain changes are ramped over 16 samples and a stopped
// voice fades out over 16. Callers hold the mixer lock.
#pragma once

#include "snd/codec/source.h"
#include "snd/mix/pan.h"

// The length of a gain ramp. Output must be requested in multiples of this many frames.
inline constexpr int kSndRamp = 16;
inline constexpr int kSndBlock = 256; // frames mixed in one pass

struct SndEngineConfig
{
    int rate;
    int voices;
    int channels;             // of the output: 1, 2, 4 or 6
    void (*ended)(int voice); // called when a voice has run out of samples and is free again
};
void SND_mixInit(const SndEngineConfig& config);
void SND_mixShutdown();
void SND_mixRender(std::span<std::int16_t> frames);

// Builds the voice's chain, without starting it. Returns false if the library's heap is full.
bool SND_mixSetupVoice(int voice, const SndSourceSetup& setup, std::span<const std::byte> timeMarks);
void SND_mixStartVoice(int voice);
void SND_mixStopVoice(int voice);
bool SND_mixIsPlaying(int voice);
int SND_mixPosition(int voice); // in source samples; -1 if the voice has no source

void SND_mixSetGains(int voice, const SndGains& gains);
void SND_mixSetSend(int voice, float gain);
// Sets the number of source samples consumed for each output frame, in 16.16 fixed point.
bool SND_setVoiceStep(int voice, std::uint32_t step);
void SND_setTimeScale(int voice, int tempo);
void SND_setLowPass(int voice, int cutoff);  // Hz; off at half the output rate or above
void SND_setHighPass(int voice, int cutoff); // Hz; off at 0
void SND_addCustomStage(int voice, std::unique_ptr<SndStage> stage);

// Applies to voices created from now on. The quality is 0 to 100; above 49 interpolation is cubic.
void SND_setResampleQuality(int quality);
// Sets the cut-off as a fraction of half the output rate. 1 or more switches the filter off.
void SND_setOutputLowPass(float part);

// The effects bus (reverberation, echo): it receives the sum of all voices' sends and adds its result to the
// output channels. SND_mixSetEffects(nullptr) removes it.
class SndEffects
{
public:
    virtual void process(std::span<const float> sends, std::span<float* const> channels) = 0;

protected:
    ~SndEffects() = default;
};
void SND_mixSetEffects(SndEffects* effects);
