// Mixes all voices into the output's frames. A voice here is one channel of a sound: a chain of stages, and a
// gain toward each channel of the output. Gains change over 16 samples, and a voice that stops leaves a tail
// of 16, so that nothing clicks. Callers hold the mixer lock.
#pragma once

#include "snd/codec/source.h"
#include "snd/mix/pan.h"

// Frames of the output are asked for in multiples of this.
inline constexpr int kSndRamp = 16;
inline constexpr int kSndBlock = 256; // at a time

struct SndEngineConfig
{
    int rate;
    int voices;
    int channels;             // of the output: 1, 2, 4 or 6
    void (*ended)(int voice); // its chain has no more samples; the voice is free again
};
void SND_mixInit(const SndEngineConfig& config);
void SND_mixShutdown();
void SND_mixRender(std::span<std::int16_t> frames);

// False when the library's heap is full. The voice sounds once it is started.
bool SND_mixSetupVoice(int voice, const SndSourceSetup& setup, std::span<const std::byte> timeMarks);
void SND_mixStartVoice(int voice);
void SND_mixStopVoice(int voice);
bool SND_mixIsPlaying(int voice);
int SND_mixPosition(int voice); // samples of the source; -1 without one

void SND_mixSetGains(int voice, const SndGains& gains);
void SND_mixSetSend(int voice, float gain);
// Samples for each frame of the output, in 1/65536.
bool SND_setVoiceStep(int voice, std::uint32_t step);
void SND_setTimeScale(int voice, int tempo);
void SND_setLowPass(int voice, int cutoff);  // Hz; none from half the output's rate on
void SND_setHighPass(int voice, int cutoff); // Hz; none at 0
void SND_addCustomStage(int voice, std::unique_ptr<SndStage> stage);

// Of voices that are created from now on: 0 to 100, above 49 is cubic.
void SND_setResampleQuality(int quality);
// A part of half the output's rate; none from 1 on.
void SND_setOutputLowPass(float part);

// What echoes: it gets the sum of all sends and adds to the output's channels. Null removes it.
class SndEffects
{
public:
    virtual void process(std::span<const float> sends, std::span<float* const> channels) = 0;

protected:
    ~SndEffects() = default;
};
void SND_mixSetEffects(SndEffects* effects);
