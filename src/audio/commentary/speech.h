// The commentator's voice: the recordings of one language and the stream that plays them. The director beside
// it decides what is said, and calls SPEECH_say(). Everything here does nothing while the setting SPEECH is
// 0.
#pragma once

#include "snd/speech/speech.h"

// Speaks a line of this speech event. The arguments, mostly masks, select the recording; there may be any
// number of them. The line waits for the one being spoken, unless it is one that cuts in. Returns the line's
// number, counting from 1, or 0 if it was refused.
int SPEECH_say(int event, std::span<const std::uint32_t> arguments);
inline int SPEECH_say(int event, std::initializer_list<std::uint32_t> arguments)
{
    return SPEECH_say(event, std::span(arguments.begin(), arguments.size()));
}

// The director's: called when the name that it asked for last begins to be spoken.
void SPEECH_setNameListener(void (*nameQueued)());

void SPEECH_init();
void SPEECH_shutdown();
void SPEECH_loadBanks(); // at match entry, when the line-ups are known
void SPEECH_freeBanks();
void SPEECH_reset(std::uint32_t seed); // at each kick-off of a match
void SPEECH_update();                  // once a step

bool SPEECH_isSpeaking();

void SPEECH_setLevel(int level); // 0..100
void SPEECH_pause();             // fades out what is being said
void SPEECH_restoreVolume();

// For tools: what becomes of each line.
enum class SpeechFate
{
    fragment, // one of its fragments was handed to the stream
    heard,    // all of them were
    cut,      // another line interrupted it
    tooLate,  // it has waited too long
    dropped,  // for a later line
    noRecording
};
struct SpeechReport
{
    int line; // as SPEECH_say() returned it
    SpeechFate fate;
    const SpchSample* fragment; // null for the others
};
void SPEECH_setObserver(std::function<void(const SpeechReport&)> observer);
