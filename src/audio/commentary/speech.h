// The commentator's voice: the recordings of one language, and the stream that plays them. The commentary
// (director.h) decides what is said and calls SPEECH_say(). With the setting SPEECH at 0, none of these
// functions does anything.
#pragma once

#include "snd/speech/speech.h"

// Speaks a line of this speech event. The arguments, most of which are masks, select the recording; their
// number is not limited. The line waits until the present one has ended, unless its event may interrupt.
// Returns the line's number, counted from 1, or 0 if it was refused.
int SPEECH_say(int event, std::span<const std::uint32_t> arguments);
inline int SPEECH_say(int event, std::initializer_list<std::uint32_t> arguments)
{
    return SPEECH_say(event, std::span(arguments.begin(), arguments.size()));
}

// Sets a function that is called when the name that was last requested begins to be spoken.
void SPEECH_setNameListener(void (*nameQueued)());

void SPEECH_init();
void SPEECH_shutdown();
void SPEECH_loadBanks(); // called at match entry, when the line-ups are known
void SPEECH_freeBanks();
void SPEECH_reset(std::uint32_t seed); // called at the beginning of each match
void SPEECH_update();                  // called once a step

bool SPEECH_isSpeaking();

void SPEECH_setLevel(int level); // 0..100
void SPEECH_pause();             // fades out the present line
void SPEECH_restoreVolume();
bool SPEECH_isPaused();

// What happens to each line, for tools:
enum class SpeechFate
{
    fragment, // one of its fragments was handed to the stream
    heard,    // all of its fragments were
    cut,      // another line has interrupted it
    tooLate,  // it has waited too long
    dropped,  // a later line has replaced it
    noRecording
};
struct SpeechReport
{
    int line; // the result of SPEECH_say()
    SpeechFate fate;
    const SpchSample* fragment; // for SpeechFate::fragment, otherwise null
};
void SPEECH_setObserver(std::function<void(const SpeechReport&)> observer);
