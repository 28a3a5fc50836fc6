// The texts of the commentator (content/speech/, see the README there).
#pragma once

#include "audio/commentary/speech_events.h"
#include "forge/forge.h"
#include "forge/speech/speaker.h"

#include <map>

namespace Forge
{

// A bit that an argument of the call must have.
struct WantedBit
{
    int argument = 0; // from 1
    int bit = 0;
    auto operator<=>(const WantedBit&) const = default;
};
using WantedBits = std::vector<WantedBit>; // sorted

struct SpeechText
{
    std::string text;
    Mood mood = Mood::calm;
    std::vector<WantedBits> calls; // it fits any of them
    // A player's name, whose id is the first argument, is spoken before the text, behind it or alone.
    enum class Name
    {
        none,
        before,
        behind
    } name = Name::none;
    std::string part; // of a line that is joined from parts; empty for a whole line
};

// Words of a line that is joined from parts which stand for the name of the side that the first or the second
// argument gives.
inline constexpr std::string_view kSideWord = "{side}", kOtherSideWord = "{other}";

struct SpeechEventTexts
{
    int priority = 0, chance = 100, mostInARow = 0;
    double wait = 0; // seconds; 0 for ever
    bool isKept = false;
    Mood mood = Mood::calm;                      // of the sides' names
    std::vector<std::vector<std::string>> lines; // each of parts, one text of each, and of sides' names
    std::vector<SpeechText> texts;
};

using SpeechScript = std::map<SpeechEvent, SpeechEventTexts>;
// Spells a text so that the voice says it right: content/speech/words.txt lists the words.
class SpokenWords
{
public:
    explicit SpokenWords(const Place& place);
    std::string spell(std::string_view text) const;

private:
    std::map<std::string, std::string, std::less<>> m_spellings;
};

struct SpeechCall
{
    SpeechEvent event;
    std::vector<std::uint32_t> arguments;
};
// Reads a call as the texts name it, and "id=NUMBER" for a player. Throws Error.
SpeechCall readSpeechCall(std::span<const std::string> words);

SpeechScript readSpeechScript(const Place& place, const std::string& folder);

} // namespace Forge
