// A match with its sound, so that each call of the commentary shows what was heard of it.
#pragma once

#include "audio/commentary/phrase_slots.h"
#include "lab/audio/match_sound.h"
#include "lab/commentary/spoken_text.h"

#include <deque>

namespace Lab
{

struct HeardCall
{
    SpeechEvent event;
    const Phrase* phrase; // null if the call's arguments were computed
    std::string name;     // as it is printed
    int frame = 0;        // when it was asked for
    std::array<int, 2> goals{};
    std::string text = {}; // as far as it was spoken
    int heardFrame = -1;
    SpeechFate fate = SpeechFate::dropped;
    bool isGeneral = true; // the texts wanted nothing of the call's arguments
};

class Hearing
{
public:
    explicit Hearing(std::uint32_t seed, bool printed = true); // in an entered match, before it starts
    ~Hearing();
    Hearing(const Hearing&) = delete;
    Hearing& operator=(const Hearing&) = delete;

    void step(); // after each step of the match
    void expect(const SpokenCall& call, std::string name);
    void tellCounts() const;

    const std::deque<HeardCall>& calls() const { return m_calls; }
    float spokenShare() const { return float(m_spokenSteps) / float(std::max(m_steps, 1)); }
    SoundRoom& room() { return m_sound.room(); }

private:
    void note(const SpeechReport& report);

    MatchSound m_sound;
    SpokenTexts m_texts;
    std::deque<HeardCall> m_calls;
    std::map<int, HeardCall*> m_byLine;
    bool m_printed;
    int m_spokenSteps = 0, m_steps = 0;
};

} // namespace Lab
