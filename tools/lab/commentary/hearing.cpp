#include "lab/commentary/hearing.h"

#include "match/core/match.h"

namespace Lab
{

Hearing::Hearing(std::uint32_t seed) : m_sound(seed)
{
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

void Hearing::expect(int line, std::string call)
{
    m_calls[line] = std::move(call);
}

void Hearing::note(const SpeechReport& report)
{
    const int frame = match().state.clock.frame;
    ++m_fates[report.fate];
    if (report.fate == SpeechFate::fragment)
    {
        const std::string& text = m_texts.of(*report.fragment);
        ++m_heard[text];
        std::printf("%6d                   \"%s\"\n", frame, text.c_str());
        return;
    }
    const char* const what = report.fate == SpeechFate::cut           ? "cut off"
                             : report.fate == SpeechFate::tooLate     ? "too late"
                             : report.fate == SpeechFate::dropped     ? "dropped"
                             : report.fate == SpeechFate::noRecording ? "NO LINE FITS"
                                                                      : nullptr;
    if (what)
        std::printf("%6d                   %s: %s\n", frame, what, m_calls[report.line].c_str());
}

void Hearing::tellCounts() const
{
    const auto count = [&](SpeechFate fate)
    {
        const auto found = m_fates.find(fate);
        return found == m_fates.end() ? 0 : found->second;
    };
    int texts = 0, repeated = 0;
    for (const auto& [text, times] : m_heard)
    {
        texts += times;
        repeated += times > 1 ? times : 0;
    }
    std::printf(
        "%d calls heard, %d cut off, %d too late, %d dropped, %d without a line; %d texts, %d of them "
        "more than once; he speaks %.0f %% of the time\n",
        count(SpeechFate::heard), count(SpeechFate::cut), count(SpeechFate::tooLate),
        count(SpeechFate::dropped), count(SpeechFate::noRecording), texts, repeated,
        100.0 * m_spokenSteps / std::max(m_steps, 1));
}

} // namespace Lab
