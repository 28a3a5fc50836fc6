// Computes a sound's pitch and gains from its voice record and passes them to the mixer or to the device that
// plays it. Callers hold the mixer lock and pass the sound's leading voice.
#pragma once

#include "snd/voice/voice.h"

int SND_centsToRatio(int cents); // returns a frequency ratio, where 4096 is 1
int SND_sine(int phase);         // -65535..65535; 1024 is a whole turn

void SND_sendPitch(SndVoice& voice);
void SND_sendVolume(SndVoice& voice); // also its direction
void SND_sendSend(SndVoice& voice);
void SND_sendTempo(SndVoice& voice);
void SND_sendLowPass(const SndVoice& voice, int cutoff);  // Hz
void SND_sendHighPass(const SndVoice& voice, int cutoff); // Hz

int SND_playPosition(const SndVoice& voice); // in source samples; -1 if the sound has no source

// Sets the level of the effects bus, 0 to 127.
void SND_setEffectLevel(int level);

void SND_releaseVoiceOutput(SndVoice& voice); // stops the sound and frees its voices
void SND_stopLayers(int index);               // stops all layers of the sound that this voice belongs to

// Writes what the device voices need next and frees those that have ended.
void SND_serveDeviceVoices();
