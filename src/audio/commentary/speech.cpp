#include "audio/commentary/speech.h"

// Nobody speaks yet.
void SPEECH_setLevel(int) {}
void SPEECH_pause() {}
void SPEECH_restoreVolume() {}
