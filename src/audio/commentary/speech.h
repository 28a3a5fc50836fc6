// The commentator's voice.
#pragma once

void SPEECH_setLevel(int level); // 0..100
void SPEECH_pause();             // fades out what is being said
void SPEECH_restoreVolume();
