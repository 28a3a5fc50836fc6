// Computes a sound's pitch and gains from its voice record and passes them to the mixer. Callers hold the
// mixer lock and pass the sound's leading voice.
#pragma once

#include "snd/voice/voice.h"

int SND_centsToRatio(int cents); // returns a frequency ratio, where 4096 is 1

void SND_sendPitch(SndVoice& voice);
void SND_sendVolume(SndVoice& voice); // also its direction
void SND_sendSend(SndVoice& voice);
void SND_sendTempo(SndVoice& voice);

// Sets the level of the effects bus, 0 to 127.
void SND_setEffectLevel(int level);

void SND_releaseVoiceOutput(SndVoice& voice); // stops the sound in the mixer and frees its voices
void SND_stopLayers(int index);               // stops all layers of the sound that this voice belongs to
