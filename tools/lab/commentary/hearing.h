// A match with its sound, so that each call of the commentary shows what was heard of it.
#pragma once

#include "lab/audio/match_sound.h"
#include "lab/commentary/spoken_text.h"

#include <map>

namespace Lab
{

class Hearing
{
public:
    explicit Hearing(std::uint32_t seed); // in an entered match, before it starts
    ~Hearing();

    void step();                             // after each step of the match
    void expect(int line, std::string call); // the call that asked for this line
    void tellCounts() const;
    const std::vector<std::int16_t>& frames() { return m_sound.room().frames(); }

private:
    void note(const SpeechReport& report);

    MatchSound m_sound;
    SpokenTexts m_texts;
    std::map<int, std::string> m_calls;
    std::map<std::string, int> m_heard; // by text
    std::map<SpeechFate, int> m_fates;
    int m_spokenSteps = 0, m_steps = 0;
};

} // namespace Lab
