#include "audio/commentary/speech.h"

// Nobody speaks yet.
int SPEECH_say(int, std::span<const std::uint32_t>)
{
    return 0;
}
void SPEECH_setNameListener(void (*)()) {}
void SPEECH_setLevel(int) {}
void SPEECH_pause() {}
void SPEECH_restoreVolume() {}
