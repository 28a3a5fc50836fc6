// Device voices: sounds of one channel that play through a device buffer of their own (device_buffer.h) in
// place of the mixer. A preloaded voice plays samples that were decoded when their bank was registered. A
// streamed one is written to a ring by its own chain of stages, a tenth of a second ahead of playback.
// Callers hold the mixer lock and pass the numbers of device voices.
#pragma once

#include "snd/codec/source.h"

void SND_hwInit(int firstVoice, int voices);
void SND_hwShutdown();

// Decodes the samples that a preloaded device voice may play. The headers must stay in place until they are
// released.
void SND_hwUploadBank(std::span<const SndSampleHeader> layers);
void SND_hwReleaseBank(std::span<const SndSampleHeader> layers);

// To start a voice: create its buffer, build its chain if it is streamed, set it up, start it.
// `preloaded` is null for a streamed voice. Returns false if its samples were not uploaded.
bool SND_hwCreateBuffer(int voice, const SndSampleHeader* preloaded, int rate);
bool SND_hwBuildChain(int voice, const SndSourceSetup& setup, std::span<const std::byte> timeMarks);
void SND_hwFreeChain(int voice);
void SND_hwStart(int voice);
void SND_hwStop(int voice);

void SND_hwSetPitch(int voice, int pitch);   // 4096 is 1
void SND_hwSetVolume(int voice, float gain); // 0..1
void SND_hwSetDirection(int voice, SndAngle azimuth, SndAngle elevation);
void SND_hwSetSend(int voice, int level); // 0..32767
void SND_hwSetLatency(int voice, int milliseconds);
void SND_hwSetTempo(int voice, int tempo);     // these three: streamed voices only
void SND_hwSetLowPass(int voice, int cutoff);  // Hz; off at half the voice's rate or above
void SND_hwSetHighPass(int voice, int cutoff); // Hz; off at 0

int SND_hwPosition(int voice);      // in samples; -1 if the voice has no source
bool SND_hwHasEnded(int voice);     // of a preloaded voice
int SND_hwSamplesNeeded(int voice); // by a streamed voice; 0 for others
// Writes up to 256 samples of a streamed voice. Returns -1 once its last sample has been played.
int SND_hwFeed(int voice, int count);
