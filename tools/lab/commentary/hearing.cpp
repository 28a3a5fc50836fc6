/*
 * Follows each call from the moment it is made to what is heard of it. expect stores the call with
 * its frame and score, and note, which the speech system calls back, finds it by its line and adds
 * texts and fate. step is due once after each step of the match, because the share of time that he
 * speaks is counted in steps.
 */
#include "lab/commentary/hearing.h"

#include "match/core/match.h"

#include <algorithm>

namespace Lab
{

Hearing::Hearing(std::uint32_t seed, bool printed) : m_sound(seed), m_printed(printed)
{
    // The observer holds `this`, so the destructor has to take it away again.
    SPEECH_setObserver([this](const SpeechReport& report) { note(report); });
}

Hearing::~Hearing()
{
    SPEECH_setObserver({});
}

void Hearing::step()
{
    m_sound.step();
    ++m_steps;
    m_spokenSteps += SPEECH_isSpeaking();
}

void Hearing::expect(const SpokenCall& call, std::string name)
{
    const auto& teams = match().statistics.teams;
    m_calls.push_back({call.event,
                       call.phrase,
                       std::move(name),
                       match().state.clock.frame,
                       {teams[0].goals, teams[1].goals}});
    // Points into m_calls, whose elements must therefore stay where they are as it grows. A call
    // without a line gets no reports.
    if (call.line)
        m_byLine[call.line] = &m_calls.back();
}

void Hearing::note(const SpeechReport& report)
{
    const auto found = m_byLine.find(report.line);
    if (found == m_byLine.end())
        return;
    HeardCall& call = *found->second;
    const int frame = match().state.clock.frame;
    if (report.fate == SpeechFate::fragment)
    {
        const std::string& text = m_texts.of(*report.fragment);
        const SpchPhrase* const record = SPCH_getPhrase(report.fragment->phrase);
        // One fragment chosen by values is enough to make the whole call no longer general.
        call.isGeneral &= record && record->variants[0].values.empty();
        call.text += (call.text.empty() ? "" : " ") + text;
        // The first fragment sets the frame; later ones only add their text.
        if (call.heardFrame < 0)
            call.heardFrame = frame;
        if (m_printed)
            std::printf("%6d                   \"%s\"\n", frame, text.c_str());
        return;
    }
    call.fate = report.fate;
    // A call that was heard to its end has no word here, so nothing is printed for it.
    const char* const what = report.fate == SpeechFate::cut           ? "cut off"
                             : report.fate == SpeechFate::tooLate     ? "too late"
                             : report.fate == SpeechFate::dropped     ? "dropped"
                             : report.fate == SpeechFate::noRecording ? "NOTHING FITS"
                                                                      : nullptr;
    if (what && m_printed)
        std::printf("%6d                   %s: %s\n", frame, what, call.name.c_str());
}

void Hearing::tellCounts() const
{
    const auto count = [&](SpeechFate fate)
    { return int(std::ranges::count(m_calls, fate, &HeardCall::fate)); };
    std::printf(
        "%d calls heard, %d cut off, %d too late, %d dropped or refused, %d that nothing fits; he speaks "
        "%.0f %% of the time\n",
        count(SpeechFate::heard), count(SpeechFate::cut), count(SpeechFate::tooLate),
        count(SpeechFate::dropped), count(SpeechFate::noRecording), double(spokenShare()) * 100);
}

} // namespace Lab
