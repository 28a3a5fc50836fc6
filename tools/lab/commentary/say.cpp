/*
 * Speaks one commentary call in an entered match and prints the text of the fragments that were
 * reported. Command line words become the call, some empty arguments are filled from the team
 * sheets, and an observer gathers text while speech and sound are stepped together.
 */
#include "lab/commentary/say.h"

#include "forge/speech/script.h"
#include "lab/audio/match_sound.h"
#include "lab/commentary/spoken_text.h"
#include "match/line_up/sheet.h"

namespace Lab
{

static std::string s_spoken; // by the line that was asked for

int sayCall(const Arguments& arguments)
{
    std::vector<std::string> words = {arguments.value("--say")};
    for (const auto& more : {arguments.words(), arguments.settings()})
        words.insert(words.end(), more.begin(), more.end());
    const auto match = HeadlessMatch::enter({});
    if (!match)
        return 1;
    MatchSound sound(std::uint32_t(arguments.number("--seed", 1)));
    Forge::SpeechCall call = Forge::readSpeechCall(words);
    // Unless told otherwise a name is one of the home side's.
    const SpeechEventInfo& info = SPEECH_infoOf(call.event);
    // An id of 0 counts as not given.
    if (info.arguments[0] == SpeechMask::number && call.arguments[0] == 0)
        call.arguments[0] = std::uint32_t(TEAMSHEET_get(0).players[10].playerId);
    // Stops at the first argument that is no team, so one team means the home side.
    for (int side = 0; side < 2 && info.arguments[side] == SpeechMask::team; ++side)
        call.arguments[side] = SPEECH_sideNumber(TEAMSHEET_get(side).teamId);

    const SpokenTexts texts;
    s_spoken.clear();
    SPEECH_setObserver(
        [&](const SpeechReport& report)
        {
            if (report.fragment)
                s_spoken += (s_spoken.empty() ? "" : " ") + texts.of(*report.fragment);
        });
    const bool accepted = SPEECH_say(int(call.event), call.arguments) != 0;
    constexpr int kLongestLine = 60 * 20; // steps
    // Two updates run before silence can end the loop, and 1200 steps end it in any case.
    for (int step = 0; accepted && step < kLongestLine && (step < 2 || SPEECH_isSpeaking()); ++step)
    {
        SPEECH_update();
        sound.room().playStep();
    }
    // The observer refers to the local texts, so it must go before they do.
    SPEECH_setObserver({});
    std::printf("%s\n", s_spoken.empty() ? "(nothing fits)" : s_spoken.c_str());
    if (arguments.has("--wav") && !saveWav(sound.room().frames(), arguments.value("--wav")))
        return 1;
    return s_spoken.empty();
}

} // namespace Lab
