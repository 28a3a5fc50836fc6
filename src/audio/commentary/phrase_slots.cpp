/*
 * Gathers phrases in numbered slots, chooses one of the least used in each filled slot, and hands
 * its event and arguments to the speech system. All lines pass through speak(), which also informs
 * the listener. s_phrases holds the slots, the use counts and the last counted phrase with its
 * frame. Only phrases with a number change the last two, so lines without one don't affect the
 * choice or the time of silence. COMMENTARY_resetPhrases must run before a new match, or old
 * counts would steer its choices.
 */
#include "audio/commentary/phrase_slots.h"

#include "audio/commentary/draws.h"
#include "audio/commentary/speech.h"
#include "match/core/match.h"

namespace
{

// Only the first `count` pointers are valid. Clearing a slot sets the count to 0 and leaves the
// old pointers in place.
struct PhraseSlot
{
    std::array<const Phrase*, kSlotCandidates> candidates{};
    int count = 0;
};

struct PhraseRecord
{
    std::array<PhraseSlot, kPhraseSlots> slots;
    // By phrase number; the last element is shared by the phrases without a number.
    std::array<std::uint16_t, kPhrases + 1> useCounts{};
    // kNoPhrase means that no phrase has been counted yet, or that COMMENTARY_holdBack has wiped
    // it.
    std::uint16_t lastPhrase = kNoPhrase;
    int lastFrame = 0;
};

} // namespace

static PhraseRecord s_phrases;
// Starts as an empty function, so speak() can call it without a test. A listener that is set must
// therefore not be null.
static void (*s_callListener)(const SpokenCall& call) = [](const SpokenCall&) {};

static PhraseSlot* slotOf(int number)
{
    // Slots are numbered from 1. A number outside the range gives null, which the callers treat as
    // a slot that takes nothing and is empty.
    return number >= 1 && number <= kPhraseSlots ? &s_phrases.slots[number - 1] : nullptr;
}

void COMMENTARY_setCallListener(void (*listener)(const SpokenCall& call))
{
    s_callListener = listener;
}

bool COMMENTARY_addCandidate(int slot, PhraseName phrase)
{
    PhraseSlot* const place = slotOf(slot);
    if (!place || place->count == kSlotCandidates)
        return false;
    // Keeps the address of the table row, which exists for the whole run of the program. The same
    // phrase may be added twice and then has two places in the draw.
    place->candidates[place->count++] = &*phrase;
    return true;
}

void COMMENTARY_clearSlot(int slot)
{
    if (PhraseSlot* const place = slotOf(slot))
        place->count = 0;
}

void COMMENTARY_clearSlots()
{
    for (PhraseSlot& slot : s_phrases.slots)
        slot.count = 0;
}

int COMMENTARY_getSlotCount(int slot)
{
    const PhraseSlot* const place = slotOf(slot);
    return place ? place->count : 0;
}

static void speak(SpeechEvent event, std::span<const std::uint32_t> arguments, const Phrase* phrase)
{
    const int line = SPEECH_say(int(event), arguments);
    // The listener is told even if the line was refused; it then sees 0 as the line.
    s_callListener({event, arguments, phrase, line});
}

static void countPhrase(const Phrase& phrase)
{
    // Leaving here keeps the shared last counter at zero and lastPhrase unchanged.
    if (phrase.number == kNoPhrase)
        return;
    s_phrases.useCounts[phrase.number]++;
    s_phrases.lastPhrase = phrase.number;
    s_phrases.lastFrame = match().state.clock.frame;
}

static void speakUncounted(const Phrase& phrase)
{
    // A phrase has room for five arguments, but the event takes only as many as its description
    // says.
    const auto count = std::size_t(SPEECH_infoOf(phrase.event).argumentCount);
    speak(phrase.event, std::span(phrase.arguments).first(count), &phrase);
}

static void speakPhrase(const Phrase& phrase)
{
    // Counts before speaking, so a phrase is used up even if the speech system refuses it.
    countPhrase(phrase);
    speakUncounted(phrase);
}

// Draws exactly one random number in every case, so that later draws don't depend on what has been said.
static const Phrase& choosePhrase(const PhraseSlot& slot)
{
    // The slot must hold at least one phrase, or the remainder below would divide by zero.
    // COMMENTARY_flush checks this.
    const auto offered = std::span(slot.candidates).first(std::size_t(slot.count));
    const auto useCount = [](const Phrase* phrase) { return s_phrases.useCounts[phrase->number]; };
    std::array<const Phrase*, kSlotCandidates> leastUsed{};
    std::size_t count = 0;
    for (const Phrase* phrase : offered)
    {
        if (count && useCount(phrase) > useCount(leastUsed[0]))
            continue;
        // A phrase that was used less often discards those gathered so far. With use counts 2, 0,
        // 1, 0 the first is dropped for the second, the third is skipped, and the fourth joins the
        // second; the draw is between these two.
        if (count && useCount(phrase) < useCount(leastUsed[0]))
            count = 0;
        leastUsed[count++] = phrase;
    }
    return *leastUsed[COMMENTARY_random() % count];
}

bool COMMENTARY_flush()
{
    bool spoken = false;
    for (PhraseSlot& slot : s_phrases.slots)
        if (slot.count)
        {
            speakPhrase(choosePhrase(slot));
            spoken = true;
        }
    // Needed so that the next remark doesn't repeat these candidates.
    COMMENTARY_clearSlots();
    return spoken;
}

void COMMENTARY_say(PhraseName phrase)
{
    speakPhrase(*phrase);
}

void COMMENTARY_sayUncounted(PhraseName phrase)
{
    speakUncounted(*phrase);
}

void COMMENTARY_say(SpeechEvent event, std::span<const std::uint32_t> arguments)
{
    speak(event, arguments, nullptr);
}

void COMMENTARY_markPhraseUsed(PhraseName phrase)
{
    countPhrase(*phrase);
}

void COMMENTARY_holdBack()
{
    // Forgetting the last phrase also makes COMMENTARY_wasLast return false until another phrase
    // is counted.
    s_phrases.lastPhrase = kNoPhrase;
    s_phrases.lastFrame = match().state.clock.frame;
}

bool COMMENTARY_wasLast(std::initializer_list<PhraseName> phrases)
{
    // Without the test for kNoPhrase, any phrase without a number would seem to be the last one
    // after a reset or COMMENTARY_holdBack.
    return std::ranges::any_of(
        phrases, [](PhraseName phrase)
        { return phrase->number != kNoPhrase && phrase->number == s_phrases.lastPhrase; });
}

int COMMENTARY_framesSinceLast()
{
    return match().state.clock.frame - s_phrases.lastFrame;
}

void COMMENTARY_resetPhrases()
{
    // Resets the slots, counts and times, but keeps the listener.
    s_phrases = {};
}
