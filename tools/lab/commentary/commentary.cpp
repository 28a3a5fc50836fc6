// lab commentary plays a match and prints what the commentator is asked to say, between the events that he
// speaks about.

#include "audio/commentary/mask_bits.h"
#include "audio/commentary/phrase_slots.h"
#include "lab/commentary/check.h"
#include "lab/commentary/hearing.h"
#include "lab/commentary/say.h"
#include "lab/hud/popup_stage.h"
#include "lab/match/headless_match.h"
#include "lab/match/match_log.h"
#include "lab/view/shown_match.h"
#include "match/core/match.h"
#include "render/frame/renderer.h"

namespace
{

struct Counts
{
    // The keys don't own their text: they point to the names in the table of events.
    std::map<std::string_view, int> byEvent;
    int calls = 0;
};
Counts g_counts;
std::optional<Lab::Hearing> g_hearing;

// Returns the names of the mask's bits, with "?" for a bit without one.
std::string describeMask(SpeechMask mask, std::uint32_t value)
{
    // These hold plain numbers rather than bits, so they are printed as they are.
    if (mask == SpeechMask::number || mask == SpeechMask::team || mask == SpeechMask::scene ||
        mask == SpeechMask::call)
        return std::to_string(value);
    std::string names;
    for (const MaskBit& entry : MaskNames::kMaskBits)
        if (entry.mask == mask && entry.bit & value)
        {
            // Each bit is taken out once it is named, so that what remains has no name. If 1 is
            // "a" and 2 is "b", 7 gives "a+b?": one "?" for all that is left.
            value &= ~entry.bit;
            names += (names.empty() ? "" : "+") + std::string(entry.name);
        }
    return names + (value ? "?" : "");
}

void tellCall(const SpokenCall& call)
{
    const SpeechEventInfo& info = SPEECH_infoOf(call.event);
    std::string text(info.name);
    // A fixed phrase already says what its arguments are. Otherwise they are listed, without those
    // that are 0.
    if (call.phrase)
        text += "." + std::string(call.phrase->name);
    else
        for (std::size_t i = 0; i < call.arguments.size(); i++)
            if (call.arguments[i])
                text += " " + describeMask(info.arguments[i], call.arguments[i]);
    g_counts.calls++;
    g_counts.byEvent[info.name]++;
    std::printf("%6d               > %s\n", match().state.clock.frame, text.c_str());
    // show sets the listener before it makes the hearing, so a call can come while there is none;
    // it is then printed and counted only.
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

// Draws the match while it is commented on, with its HUD and popups. Each picture is named by its frame.
class Pictures
{
public:
    Pictures(const Lab::Arguments& arguments, std::uint32_t seed)
        : m_folder(arguments.value("--pictures")), m_every(arguments.number("--every", 120)),
          m_from(arguments.number("--from", 0)), m_shown(Lab::ShownMatch::show(seed, Lab::Presentation::full))
    {
    }

    void step()
    {
        // Without a shown match the step does nothing, and the run goes on without pictures.
        if (!m_shown)
            return;
        // The shown match and the popups both move in every step, also when no picture is taken,
        // so that a later picture has the right state.
        m_shown->takeStep();
        m_popups.step();
        const int frame = match().state.clock.frame;
        // Pictures fall on multiples of m_every: from frame 100 and with 120, the first is that of
        // frame 120. The added million pads the name with zeros, so that 120 becomes "000120.png"
        // and the files sort in the order of the match.
        if (frame >= m_from && frame % m_every == 0)
            Forge::writePicture(m_shown->picture(),
                                m_folder + "/" + std::to_string(1000000 + frame).substr(1) + ".png");
    }

private:
    std::string m_folder;
    int m_every, m_from;
    std::unique_ptr<Lab::ShownMatch> m_shown;
    Lab::PopupStage m_popups;
};

int show(const Lab::Arguments& arguments)
{
    if (arguments.has("--say"))
        return Lab::sayCall(arguments);
    if (arguments.has("--check"))
    {
        const int matches = arguments.number("--matches", 20);
        // The texts come first, as they need no match; with 0 matches the check ends here. Results
        // are turned round on return, because 0 means success to the caller.
        const bool good = Lab::checkTexts();
        if (matches == 0)
            return !good;
        // Kept in a variable, and checkMatches stands first in the condition below, so that all
        // the checks run even if one has failed. From 20 matches on, the count of different texts
        // is checked too.
        const bool isLoudEnough = Lab::checkLoudness();
        return !(Lab::checkMatches(matches, matches >= 20) && isLoudEnough && good);
    }
    constexpr int kOneHour = 60 * 60 * 60;
    std::vector<std::string> settings = {"HALF_SECONDS=240"};
    std::ranges::copy(arguments.settings(), std::back_inserter(settings));
    const bool hasPictures = arguments.has("--pictures");
    // The renderer has to be running before the match is entered and its pictures are set up.
    if (hasPictures && !Lab::startMatchRenderer(settings))
        return 1;
    auto match = Lab::HeadlessMatch::enter(settings, Lab::Presentation::full);
    if (!match)
        return 1;
    Lab::listenAndTell();
    COMMENTARY_setCallListener(tellCall);
    const auto seed = std::uint32_t(arguments.number("--seed", 1));
    g_hearing.emplace(seed);
    std::optional<Pictures> pictures;
    if (hasPictures)
        pictures.emplace(arguments, seed);
    match->start(seed);
    const int lastFrame = arguments.number("--to", kOneHour);
    // Ends by the clock's frame or as soon as the match is over, without the wait on the full-time
    // screen that the check has.
    while (::match().state.clock.frame < lastFrame && !match->isOver())
    {
        // The match leads: the hearing and the pictures then follow the state that this step has
        // made.
        match->step();
        g_hearing->step();
        if (pictures)
            pictures->step();
    }
    // Taken down in turn: the pictures before the match they draw, and the renderer last of all.
    pictures.reset();
    tellCounts();
    g_hearing->tellCounts();
    // Saved before the hearing is reset, since the sound belongs to its room.
    const bool saved =
        !arguments.has("--wav") || Lab::saveWav(g_hearing->room().frames(), arguments.value("--wav"));
    g_hearing.reset();
    match.reset();
    if (hasPictures)
        SGR_shutdown();
    return !saved;
}

const Lab::Subject kSubject(
    "commentary", "a match with all that the commentator is asked to say",
    {{"--seed N", "the same seed gives the same match"},
     Lab::kSayOption,
     {"--wav FILE", "writes what is heard"},
     {"--pictures DIR", "writes what is seen"},
     {"--every COUNT", "steps between two pictures (120)"},
     {"--from N", "the frame of the first picture"},
     {"--to N", "ends the match at this frame"},
     {"--check", "fails if a call has no text, or matches sound wrong"},
     {"--matches N", "how many matches --check plays: 20 unless told otherwise, 0 for the texts alone"},
     Lab::kSettingsOption},
    show);

} // namespace
