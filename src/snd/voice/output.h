// What the mixer hears of a sound: works out its pitch and gains and hands them over. Callers hold the mixer
// lock and name the leading voice.
#pragma once

#include "snd/voice/voice.h"

int SND_centsToRatio(int cents); // 4096 is 1

void SND_sendPitch(SndVoice& voice);
void SND_sendVolume(SndVoice& voice); // also its direction
void SND_sendSend(SndVoice& voice);
void SND_sendTempo(SndVoice& voice);

// How loud the effects are that sounds are sent to, 0..127.
void SND_setEffectLevel(int level);

void SND_releaseVoiceOutput(SndVoice& voice); // and frees its voices
void SND_stopLayers(int index);               // of all that the voice's handle reaches
