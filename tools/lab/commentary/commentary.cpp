// lab commentary plays a match and prints what the commentator is asked to say, between the events that he
// speaks about.

#include "audio/commentary/mask_bits.h"
#include "audio/commentary/phrase_slots.h"
#include "lab/commentary/check.h"
#include "lab/commentary/hearing.h"
#include "lab/commentary/say.h"
#include "lab/match/headless_match.h"
#include "lab/match/match_log.h"
#include "match/core/match.h"

namespace
{

struct Counts
{
    std::map<std::string_view, int> byEvent;
    int calls = 0;
};
Counts g_counts;
std::optional<Lab::Hearing> g_hearing;

// Returns the names of the mask's bits, with "?" for a bit without one.
std::string describeMask(SpeechMask mask, std::uint32_t value)
{
    if (mask == SpeechMask::number || mask == SpeechMask::scene || mask == SpeechMask::call)
        return std::to_string(value);
    std::string names;
    for (const MaskBit& entry : MaskNames::kMaskBits)
        if (entry.mask == mask && entry.bit & value)
        {
            value &= ~entry.bit;
            names += (names.empty() ? "" : "+") + std::string(entry.name);
        }
    return names + (value ? "?" : "");
}

void tellCall(const SpokenCall& call)
{
    const SpeechEventInfo& info = SPEECH_infoOf(call.event);
    std::string text(info.name);
    if (call.phrase)
        text += "." + std::string(call.phrase->name);
    else
        for (std::size_t i = 0; i < call.arguments.size(); i++)
            if (call.arguments[i])
                text += " " + describeMask(info.arguments[i], call.arguments[i]);
    g_counts.calls++;
    g_counts.byEvent[info.name]++;
    std::printf("%6d               > %s\n", match().state.clock.frame, text.c_str());
    if (g_hearing)
        g_hearing->expect(call, text);
}

void tellCounts()
{
    std::printf("%d calls:", g_counts.calls);
    for (const auto& [name, count] : g_counts.byEvent)
        std::printf(" %s %d", std::string(name).c_str(), count);
    std::printf("\n");
}

int show(const Lab::Arguments& arguments)
{
    if (arguments.has("--say"))
        return Lab::sayCall(arguments);
    if (arguments.has("--check"))
    {
        const int matches = arguments.number("--matches", 20);
        const bool good = Lab::checkTexts();
        return !((matches == 0 || Lab::checkMatches(matches, matches >= 20)) && good);
    }
    constexpr int kOneHour = 60 * 60 * 60;
    std::vector<std::string> settings = {"HALF_SECONDS=240"};
    std::ranges::copy(arguments.settings(), std::back_inserter(settings));
    const auto match = Lab::HeadlessMatch::enter(settings, Lab::Presentation::full);
    if (!match)
        return 1;
    Lab::listenAndTell();
    COMMENTARY_setCallListener(tellCall);
    const auto seed = std::uint32_t(arguments.number("--seed", 1));
    g_hearing.emplace(seed);
    match->start(seed);
    for (int step = 0; step < kOneHour && !match->isOver(); step++)
    {
        match->step();
        g_hearing->step();
    }
    tellCounts();
    g_hearing->tellCounts();
    const bool saved =
        !arguments.has("--wav") || Lab::saveWav(g_hearing->room().frames(), arguments.value("--wav"));
    g_hearing.reset();
    return !saved;
}

const Lab::Subject kSubject(
    "commentary", "a match with all that the commentator is asked to say",
    {{"--seed N", "the same seed gives the same match"},
     Lab::kSayOption,
     {"--wav FILE", "writes what is heard"},
     {"--check", "fails if a call has no text, or matches sound wrong"},
     {"--matches N", "how many matches --check plays: 20 unless told otherwise, 0 for the texts alone"},
     Lab::kSettingsOption},
    show);

} // namespace
