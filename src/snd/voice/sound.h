// A sound that plays, by its handle. Each call reaches all layers of it and returns 0, or SND_ERR_BADHANDLE
// when it has ended meanwhile. Callers hold the mixer lock.
#pragma once

#include "snd/core/play_params.h"
#include "snd/mix/stage.h"

#include <array>
#include <functional>

int SND_stopVoice(int handle);
void SND_stopAllVoices();
int SND_isHandleStale(int handle); // 1 when it has ended

int SND_setVoiceVolume(int handle, int volume); // 0..127
int SND_getVoiceVolume(int handle);             // follows a fade
// Over so many ticks of 10 ms. A sound that fades below 0 stops.
int SND_fadeVoiceVolume(int handle, int ticks, int volume);
int SND_setPlayLevel(int handle, int level);
int SND_setVoicePitchFactor(int handle, int factor); // 4096 is 1
int SND_setTempo(int handle, int tempo);             // 4096 is 1
int SND_setDirection(int handle, SndAngle azimuth, SndAngle elevation);
int SND_setParamByte(int handle, int level);    // how much of it the effects get
int SND_setLowPassAll(int handle, int cutoff);  // Hz; 65535 is none
int SND_setHighPassAll(int handle, int cutoff); // Hz; 0 is none

// How loud the output's channel j plays the sound's channel i: item 6 i + j, 0..127. Holds until volume or
// direction change.
int SND_setGainMatrix(int handle, const std::array<std::uint8_t, 36>& gains);
// A stage of the caller's own in the chain of each channel.
int SND_addVoiceStage(int handle, const std::function<std::unique_ptr<SndStage>(int channel)>& create);
