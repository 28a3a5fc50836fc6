// Speaks the commentary's lines. A remark consists of up to eight parts, called slots. For each slot, the
// code offers several phrases, and the one that has been spoken least often in this match is chosen:
//
//     COMMENTARY_clearSlots();
//     COMMENTARY_addCandidate(1, "miss.justWide");
//     COMMENTARY_addCandidate(2, "chance.close");
//     COMMENTARY_addCandidate(2, "chance.powerful");
//     COMMENTARY_flush();
//
// A phrase without alternatives is spoken with COMMENTARY_say(). Main thread only.
#pragma once

#include "audio/commentary/phrases.h"

#include <initializer_list>
#include <span>

inline constexpr int kPhraseSlots = 8, kSlotCandidates = 20;

// Offers a phrase for a slot (1 to 8). Slot 1 is spoken first. Returns false if the slot is full.
bool COMMENTARY_addCandidate(int slot, PhraseName phrase);
void COMMENTARY_clearSlot(int slot);
void COMMENTARY_clearSlots();
int COMMENTARY_getSlotCount(int slot);
// Speaks one phrase for each slot that has any, and clears all slots. Returns false if all were empty.
bool COMMENTARY_flush();

// Speaks the phrase at once, without using the slots, and counts it as used.
void COMMENTARY_say(PhraseName phrase);
void COMMENTARY_sayUncounted(PhraseName phrase);
// Speaks a line whose arguments are computed. Such lines are not counted.
void COMMENTARY_say(SpeechEvent event, std::span<const std::uint32_t> arguments);
inline void COMMENTARY_say(SpeechEvent event, std::initializer_list<std::uint32_t> arguments)
{
    COMMENTARY_say(event, std::span(arguments.begin(), arguments.size()));
}
// Counts a phrase as used without speaking it.
void COMMENTARY_markPhraseUsed(PhraseName phrase);
// Restarts the time since the last phrase, to keep the commentator quiet for a while.
void COMMENTARY_holdBack();

// Returns whether one of these phrases was the last that was counted.
bool COMMENTARY_wasLast(std::initializer_list<PhraseName> phrases);
int COMMENTARY_framesSinceLast(); // frames since the last phrase; since the kick-off if there was none

void COMMENTARY_resetPhrases(); // at every match start

// A listener for tools, called for every line.
struct SpokenCall
{
    SpeechEvent event;
    std::span<const std::uint32_t> arguments;
    const Phrase* phrase; // null if the line's arguments were computed
    int line;             // the result of SPEECH_say(): 0 if the line was refused
};
void COMMENTARY_setCallListener(void (*listener)(const SpokenCall& call));
