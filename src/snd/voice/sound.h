// Controls a playing sound through its handle. Each call applies to all of the sound's layers and returns 0,
// or SND_ERR_BADHANDLE if the sound has ended. Callers hold the mixer lock.
#pragma once

#include "snd/core/play_params.h"
#include "snd/mix/stage.h"

#include <array>
#include <functional>

int SND_stopVoice(int handle);
void SND_stopAllVoices();
int SND_isHandleStale(int handle); // 1 when it has ended

int SND_setVoiceVolume(int handle, int volume);         // 0..127
int SND_getVoiceVolume(int handle);                     // the current value, also during a fade
int SND_setFineVolume(int handle, std::int32_t volume); // in 16.16 fixed point
// Fades over this many ticks of 10 ms. A negative target volume stops the sound when the fade falls below 0.
int SND_fadeVoiceVolume(int handle, int ticks, int volume);
int SND_setPlayLevel(int handle, int level);
int SND_setVoicePitchFactor(int handle, int factor); // 4096 is 1
int SND_setTempo(int handle, int tempo);             // 4096 is 1
int SND_setDirection(int handle, SndAngle azimuth, SndAngle elevation);
int SND_setParamByte(int handle, int level);    // sets the send level to the effects bus
int SND_setLowPassAll(int handle, int cutoff);  // Hz; 65535 is none
int SND_setHighPassAll(int handle, int cutoff); // Hz; 0 is none

// Sets the gain (0 to 127) from the sound's channel i to output channel j, at index 6 * i + j. The next
// change of volume or direction replaces these gains.
int SND_setGainMatrix(int handle, const std::array<std::uint8_t, 36>& gains);
// Inserts a custom stage into the chain of each of the sound's channels.
int SND_addVoiceStage(int handle, const std::function<std::unique_ptr<SndStage>(int channel)>& create);
