/*
 * Reads the commentary scripts into one table of events with their texts, settings and calls, and
 * also spells words for the voice and reads single calls. Each script goes line by line through a
 * reader that remembers the current event, part, mood and calls, so the meaning of a line depends
 * on those above it. An event line comes first, then selectors that say which calls are meant,
 * then indented texts that take a copy of this state. Selectors and single calls share the same
 * parsing, which turns names into pairs of argument number and bit number. Errors are thrown as
 * exceptions and gain the file and line on their way out.
 */
#include "forge/speech/script.h"

#include "audio/commentary/mask_bits.h"
#include "audio/commentary/phrases.h"
#include "forge/sound/sound_line.h"
#include "forge/text/lines.h"

#include <bit>
#include <sstream>

namespace Forge
{

namespace
{

// The words that may stand before "=" in a selector. A mask without an entry here can't be used in
// a script.
constexpr std::pair<std::string_view, SpeechMask> kMaskNames[] = {
    {"side", SpeechMask::side},
    {"goalDifference", SpeechMask::goalDifference},
    {"teamGoals", SpeechMask::teamGoals},
    {"time", SpeechMask::time},
    {"playerGoals", SpeechMask::playerGoals},
    {"playerChances", SpeechMask::playerChances},
    {"teamChances", SpeechMask::teamChances},
    {"playerContext", SpeechMask::playerContext},
    {"goalMouth", SpeechMask::goalMouth},
    {"shotContext", SpeechMask::shotContext},
    {"ballFlight", SpeechMask::ballFlight},
    {"playerArea", SpeechMask::playerArea},
    {"shotLine", SpeechMask::shotLine},
    {"shotDistance", SpeechMask::shotDistance},
    {"position", SpeechMask::position},
    {"playersOnPitch", SpeechMask::playersOnPitch},
    {"score", SpeechMask::score},
    {"standing", SpeechMask::standing},
    {"coin", SpeechMask::coin},
    {"matchUp", SpeechMask::matchUp},
    {"weather", SpeechMask::weather},
    {"stadium", SpeechMask::stadium},
    {"lighting", SpeechMask::lighting},
    {"competition", SpeechMask::competition},
    {"championshipRound", SpeechMask::championshipRound},
    {"season", SpeechMask::season},
    {"tie", SpeechMask::tie},
    {"stage", SpeechMask::stage},
    {"formation", SpeechMask::formation},
    {"lastGroupMatch", SpeechMask::lastGroupMatch},
    {"run", SpeechMask::run},
    {"table", SpeechMask::table},
    {"runKind", SpeechMask::runKind},
    {"runPlace", SpeechMask::runPlace},
    {"longShot", SpeechMask::longShot},
    {"crossHeight", SpeechMask::crossHeight},
    {"crossSide", SpeechMask::crossSide},
    {"wing", SpeechMask::wing},
    {"emphasis", SpeechMask::emphasis},
    {"nameUse", SpeechMask::nameUse},
    {"lead", SpeechMask::lead},
    {"teamStyle", SpeechMask::teamStyle},
    {"resultStage", SpeechMask::resultStage},
    {"resultLost", SpeechMask::resultLost},
    {"resultWon", SpeechMask::resultWon},
    {"resultGroup", SpeechMask::resultGroup},
    {"replayDetail", SpeechMask::replayDetail},
    {"scene", SpeechMask::scene},
};

const SpeechEventInfo& eventNamed(std::string_view name)
{
    for (const SpeechEventInfo& info : SpeechEventNames::kEvents)
        if (info.name == name)
            return info;
    throw Error("there is no speech event \"" + std::string(name) + "\"");
}

void addBits(WantedBits& wanted, int argument, std::uint32_t bits)
{
    // Each round takes the lowest set bit and then clears it: 0b1010 adds bits 1 and 3. Zero adds
    // nothing.
    for (; bits; bits &= bits - 1)
        wanted.push_back({argument, std::countr_zero(bits)});
}

WantedBits bitsOfPhrase(const Phrase& phrase)
{
    WantedBits wanted;
    // Arguments are numbered from 1 in WantedBit, and an argument of zero leaves no wish behind.
    for (std::size_t i = 0; i < phrase.arguments.size(); ++i)
        addBits(wanted, int(i) + 1, phrase.arguments[i]);
    return wanted;
}

// The first argument of this kind, and the bit with this name.
WantedBit bitNamed(const SpeechEventInfo& event, std::string_view mask, std::string_view name)
{
    // An unknown mask skips the loop below and ends in the same error as an unknown bit. The name
    // of a bit counts only together with its mask, so two masks may use the same one.
    const auto found = std::ranges::find(kMaskNames, mask, &std::pair<std::string_view, SpeechMask>::first);
    for (int i = 0; found != std::end(kMaskNames) && i < event.argumentCount; ++i)
        for (const MaskBit& entry : MaskNames::kMaskBits)
            if (event.arguments[i] == found->second && entry.mask == found->second && entry.name == name)
                return {i + 1, std::countr_zero(entry.bit)};
    throw Error(std::string(event.name) + " has no " + std::string(mask) + "=" + std::string(name));
}

// Reads "EVENT.PHRASE", or "EVENT MASK=BIT|BIT …", which gives a call for each combination.
std::vector<WantedBits> readCalls(const SpeechEventInfo& event, std::span<const std::string> words)
{
    // A phrase already has its bits in the table, so it gives exactly one call, and further words
    // are not looked at.
    if (const std::size_t point = words[0].find('.'); point != std::string::npos)
    {
        const std::size_t row = PhraseNames::findPhrase(words[0]);
        if (row == std::size(PhraseNames::kPhraseTable))
            throw Error("there is no phrase " + words[0]);
        return {bitsOfPhrase(PhraseNames::kPhraseTable[row])};
    }
    // Starts with one empty call rather than with none, as the loops below extend what is there.
    // An event without masks thus keeps one call that wants nothing.
    std::vector<WantedBits> calls = {{}};
    for (const std::string& word : words.subspan(1))
    {
        const std::size_t equals = word.find('=');
        if (equals == std::string::npos)
            throw Error("\"" + word + "\" is no MASK=BIT");
        std::vector<WantedBits> longer;
        for (const std::string& name : splitAt(word.substr(equals + 1), '|'))
            for (WantedBits call : calls)
            {
                // `call` is a copy, so each name extends all calls found so far: a mask with two
                // bits and then one with three give 2 * 3 = 6 calls.
                call.push_back(bitNamed(event, word.substr(0, equals), name));
                longer.push_back(std::move(call));
            }
        calls = std::move(longer);
    }
    return calls;
}

std::optional<Mood> moodNamed(std::string_view name)
{
    // The order must be that of the enumerators of Mood, because the index is converted.
    constexpr std::string_view kNames[] = {"calm", "excited", "shouting"};
    for (std::size_t i = 0; i < std::size(kNames); ++i)
        if (name == kNames[i])
            return Mood(i);
    return std::nullopt;
}

// Reads one script, a line at a time. What it remembers between lines ends with the file, while
// the script it fills is shared, so an event can gather texts from several files.
class Reader
{
public:
    explicit Reader(SpeechScript& script) : m_script(script) {}

    void read(std::string line)
    {
        // Cut off before the words are split, so a line with nothing but a comment counts as
        // blank.
        if (const std::size_t comment = line.find("//"); comment != line.npos)
            line.erase(comment);
        const std::vector<std::string> words = splitWords(line);
        if (words.empty())
            return;
        // A leading space is what tells a text from a command, so a text may begin with a word
        // such as "event" or "line".
        if (line[0] == ' ')
            readText(line.substr(line.find_first_not_of(' ')));
        else if (words[0] == "event")
            readEvent(words);
        else if (words[0] == "part")
        {
            // Holds for the texts that follow until the next part or event. A missing name makes
            // at() throw, which is reported like other errors. Setting m_hasTexts makes the next
            // selector begin a new list of calls.
            m_part = words.at(1);
            m_hasTexts = true;
        }
        else if (words[0] == "line")
            m_script[m_event].lines.emplace_back(words.begin() + 1, words.end());
        else
            readSelector(words);
    }

private:
    void readEvent(std::span<const std::string> words)
    {
        if (words.size() < 2)
            throw Error("an event needs a name");
        m_event = eventNamed(words[1]).event;
        m_part.clear();
        m_hasTexts = true;
        m_eventMood = Mood::calm;
        // Creates the entry at the first mention. If the event is named again, its texts stay and
        // the settings given on the new line replace the old ones.
        SpeechEventTexts& event = m_script[m_event];
        for (const std::string& word : words.subspan(2))
        {
            // Without a "=", find() gives npos and both key and value become the whole word, npos
            // + 1 being 0. So "kept" and the moods are compared as they stand, and a bare
            // "priority" fails in std::stoi.
            const std::string key = word.substr(0, word.find('=')), value = word.substr(word.find('=') + 1);
            if (key == "priority")
                event.priority = std::stoi(value);
            else if (key == "wait")
                event.wait = std::stod(value);
            else if (key == "chance")
                event.chance = std::stoi(value);
            else if (key == "in_a_row")
                event.mostInARow = std::stoi(value);
            else if (word == "kept")
                event.isKept = true;
            else if (const std::optional<Mood> mood = moodNamed(word))
                m_eventMood = event.mood = *mood;
            else
                throw Error("an event has no \"" + word + "\"");
        }
    }

    // Takes the words by value because a mood at the end is removed before the calls are read.
    void readSelector(std::vector<std::string> words)
    {
        if (m_hasTexts) // without texts since the last selector, this is a further call for the same texts
        {
            m_calls.clear();
            m_mood = m_eventMood;
        }
        m_hasTexts = false;
        if (const std::optional<Mood> mood = moodNamed(words.back()))
        {
            // Selectors stacked above the same texts share one mood, so the last one named holds
            // for all of them.
            m_mood = *mood;
            words.pop_back();
        }
        // at() catches a line that held a mood and nothing else. Without a point, substr() takes
        // the whole word, so this serves "EVENT.PHRASE" and "EVENT" alike.
        const SpeechEventInfo& event = eventNamed(words.at(0).substr(0, words[0].find('.')));
        // m_event has a value even before the first event line, so comparing it is not enough and
        // the script must contain the event too.
        if (m_event != event.event || !m_script.contains(event.event))
            throw Error("first comes the line \"event " + std::string(event.name) + "\"");
        for (WantedBits& call : readCalls(event, words))
        {
            // The order in which the masks were written no longer matters afterwards.
            std::ranges::sort(call);
            m_calls.push_back(std::move(call));
        }
    }

    void readText(std::string line)
    {
        static constexpr std::string_view kName = "{name}";
        if (m_calls.empty())
            throw Error("a text needs a call");
        m_hasTexts = true;
        // Copies the calls, mood and part, so later selectors leave this text as it is.
        SpeechText text{.mood = m_mood, .calls = m_calls, .part = m_part};
        // Also removes the "\r" that std::getline leaves from Windows line ends, which would hide
        // a "{name}" at the end.
        line.erase(line.find_last_not_of(" \r") + 1);
        // A colon belongs to the text unless a mood stands before it: "excited: He shoots" becomes
        // "He shoots" with that mood, for this text alone.
        if (const std::size_t colon = line.find(':'); colon != line.npos)
            if (const std::optional<Mood> mood = moodNamed(line.substr(0, colon)))
            {
                text.mood = *mood;
                line.erase(0, line.find_first_not_of(' ', colon + 1));
            }
        if (line.starts_with(kName))
        {
            // The name is spoken as a piece of its own, so the comma and spaces behind it go as
            // well: "{name}, with the shot" leaves "with the shot". A line of "{name}" alone
            // leaves an empty text.
            text.name = SpeechText::Name::before;
            line.erase(0, std::min(line.find_first_not_of(" ,", kName.size()), line.size()));
        }
        else if (line.ends_with(kName))
        {
            text.name = SpeechText::Name::behind;
            // A line that is just the name was caught above, so there is at least one character
            // before it and the subtraction can't wrap.
            line.erase(line.find_last_not_of(' ', line.size() - kName.size() - 1) + 1);
        }
        text.text = line;
        for (SpeechText& one : withScores(std::move(text)))
            m_script[m_event].texts.push_back(std::move(one));
    }

    // A text with "{lead}" or "{level}" becomes one for each score that one side leads with, or that is
    // level.
    std::vector<SpeechText> withScores(SpeechText text) const
    {
        constexpr std::string_view kLead = "{lead}", kLevel = "{level}";
        constexpr std::string_view kGoals[] = {"nil", "one", "two", "three", "four", "five", "six"};
        // Found once in the original text, the places hold for each copy made below. If both marks
        // occur, "{lead}" is replaced and "{level}" stays.
        const std::size_t lead = text.text.find(kLead), level = text.text.find(kLevel);
        if (lead == std::string::npos && level == std::string::npos)
            return {std::move(text)};
        const bool isLevel = lead == std::string::npos;
        std::vector<SpeechText> texts;
        // A lead gives the 21 scores from 1-0 to 6-5, the larger number first; a level score gives
        // the seven from 0-0 to 6-6, the inner loop then running once.
        for (std::size_t high = 0; high < std::size(kGoals); ++high)
            for (std::size_t low = isLevel ? high : 0; isLevel ? low == high : low < high; ++low)
            {
                const std::string name = std::to_string(high) + "-" + std::to_string(low);
                SpeechText& one = texts.emplace_back(text);
                // 3-1 reads "three-one", 2-2 reads "two all", and 0-0 reads "nil-nil".
                one.text.replace(isLevel ? level : lead, isLevel ? kLevel.size() : kLead.size(),
                                 std::string(kGoals[high]) +
                                     (isLevel && high > 0 ? " all" : "-" + std::string(kGoals[low])));
                for (WantedBits& call : one.calls)
                {
                    // Ties the text to the score it speaks of. This throws if the event has no
                    // score among its arguments. The new bit lands at the end, hence the sorting
                    // afterwards.
                    call.push_back(bitNamed(SPEECH_infoOf(m_event), "score", name));
                    std::ranges::sort(call);
                }
            }
        return texts;
    }

    SpeechScript& m_script;
    Mood m_eventMood = Mood::calm, m_mood = Mood::calm;
    SpeechEvent m_event{};
    std::string m_part;
    // The calls for the next texts, gathered from one or more selectors.
    std::vector<WantedBits> m_calls;
    // True at the start and after a text, part or event line; the next selector then replaces the
    // calls instead of adding to them.
    bool m_hasTexts = true;
};

} // namespace

SpokenWords::SpokenWords(const Place& place)
{
    forEachLine(place, "content/speech/words.txt",
                [&](std::span<const std::string> words)
                {
                    // The first word is the key, and the others are joined with spaces. Keys have
                    // to be in small letters, since spell() looks them up that way. A second line
                    // for the same word adds to its spelling.
                    for (const std::string& word : words.subspan(1))
                        m_spellings[words[0]] += (m_spellings[words[0]].empty() ? "" : " ") + word;
                });
}

std::string SpokenWords::spell(std::string_view text) const
{
    const auto isLetter = [](char c) { return std::isalpha(static_cast<unsigned char>(c)) != 0; };
    std::string spelt;
    for (std::size_t at = 0; at < text.size();)
    {
        // The end of the run of letters. Other characters divide words, so "don't" is looked up as
        // "don" and "t".
        const auto end = std::size_t(
            std::find_if_not(text.begin() + std::ptrdiff_t(at), text.end(), isLetter) - text.begin());
        std::string word(text.substr(at, end - at));
        std::ranges::transform(word, word.begin(), [](unsigned char c) { return char(std::tolower(c)); });
        const auto found = m_spellings.find(word);
        // A word that isn't listed keeps its capitals, as the original characters are copied and
        // not the lowered ones.
        spelt += found == m_spellings.end() ? text.substr(at, end - at) : std::string_view(found->second);
        if (end < text.size())
            spelt += text[end];
        // Skips the one character just copied. Two in a row, as in ", ", give an empty word
        // between them, which adds nothing.
        at = end + 1;
    }
    return spelt;
}

SpeechCall readSpeechCall(std::span<const std::string> words)
{
    const SpeechEventInfo& event = eventNamed(words[0].substr(0, words[0].find('.')));
    // All arguments start at zero, with no bit set.
    SpeechCall call{event.event, std::vector<std::uint32_t>(std::size_t(event.argumentCount))};
    std::vector<std::string> masks;
    // An id is a plain number and not a mask, so it goes straight into the first argument and is
    // kept from readCalls. The event must have an argument to hold it.
    for (const std::string& word : words)
        if (word.starts_with("id="))
            call.arguments[0] = std::uint32_t(std::stoi(word.substr(3)));
        else
            masks.push_back(word);
    // Here the combinations are merged again: a mask with the bits 0 and 1 gives two calls, and
    // together they set the argument to 3.
    for (const WantedBits& wanted : readCalls(event, masks))
        for (const WantedBit& bit : wanted)
            call.arguments[std::size_t(bit.argument) - 1] |= 1u << bit.bit;
    return call;
}

SpeechScript readSpeechScript(const Place& place, const std::string& folder)
{
    SpeechScript script;
    for (const std::string& source : place.list(folder, ".txt"))
    {
        // A new reader for each file, so that no event, part or mood carries over from the one
        // before.
        Reader reader(script);
        std::istringstream lines(place.readText(source));
        std::string line;
        for (int number = 1; std::getline(lines, line); ++number)
        {
            const std::string where = source + ":" + std::to_string(number);
            try
            {
                reader.read(line);
            }
            catch (const std::exception& error)
            {
                // Catches the standard exceptions of std::stoi and at() too, so that they also
                // name the file and line. The first error ends the reading of all scripts.
                throw Error(where + ": " + error.what());
            }
        }
    }
    return script;
}

} // namespace Forge
