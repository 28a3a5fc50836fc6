// Speaks the commentary's lines. A remark is a chain of up to eight parts, called slots. For each slot a
// handler offers several phrases, and the one that has been heard least often in this match is spoken:
//
//     COMMENTARY_clearSlots();
//     COMMENTARY_addCandidate(1, "miss.justWide");
//     COMMENTARY_addCandidate(2, "chance.close");
//     COMMENTARY_addCandidate(2, "chance.powerful");
//     COMMENTARY_flush();
//
// What cannot vary is spoken with COMMENTARY_say(). Main thread only.
#pragma once

#include "audio/commentary/phrases.h"

#include <initializer_list>
#include <span>

inline constexpr int kPhraseSlots = 8, kSlotCandidates = 20;

// Offers a phrase for a slot, 1..8; slot 1 is spoken first. Returns false if the slot is full.
bool COMMENTARY_addCandidate(int slot, PhraseName phrase);
void COMMENTARY_clearSlot(int slot);
void COMMENTARY_clearSlots();
int COMMENTARY_getSlotCount(int slot);
// Speaks one phrase of each slot that has any, and clears them all. Returns false if there was none.
bool COMMENTARY_flush();

// Speaks the phrase without the slots, and counts it.
void COMMENTARY_say(PhraseName phrase);
void COMMENTARY_sayUncounted(PhraseName phrase);
// Speaks a line whose arguments are computed. Such lines are not counted.
void COMMENTARY_say(SpeechEvent event, std::span<const std::uint32_t> arguments);
inline void COMMENTARY_say(SpeechEvent event, std::initializer_list<std::uint32_t> arguments)
{
    COMMENTARY_say(event, std::span(arguments.begin(), arguments.size()));
}
// Counts a phrase as if it had been spoken.
void COMMENTARY_markPhraseUsed(PhraseName phrase);
// Restarts the time since the last phrase: something happens that is better left without words.
void COMMENTARY_holdBack();

// What was counted last.
bool COMMENTARY_wasLast(std::initializer_list<PhraseName> phrases);
int COMMENTARY_framesSinceLast(); // since the kick-off if nothing has been said

void COMMENTARY_resetPhrases(); // at every match start

// For tools: is told of every call.
struct SpokenCall
{
    SpeechEvent event;
    std::span<const std::uint32_t> arguments;
    const Phrase* phrase; // null if the arguments were computed
    int line;             // as SPEECH_say() returned it: 0 if the speech refused the call
};
void COMMENTARY_setCallListener(void (*listener)(const SpokenCall& call));
