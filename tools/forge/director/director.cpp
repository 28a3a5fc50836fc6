// Compiles the scripts of the replay director. content/replays/README.md says how they are written.

#include "forge/forge.h"
#include "forge/records.h"
#include "forge/text/lines.h"
#include "match/core/presentation.h"
#include "pres/replay/director_file.h"
#include "pres/replay/highlight_events.h"
#include "system/number.h"

namespace
{

using Forge::Error;
using Words = std::span<const std::string>;

template<class Value>
using Names = std::initializer_list<std::pair<std::string_view, Value>>;

// Value has to be given by the caller, as it can't be deduced from a braced list. The last
// argument completes the message: "\"x\" is no kind of event".
template<class Value>
Value readName(const std::string& word, Names<Value> names, const char* what)
{
    for (const auto& [name, value] : names)
        if (name == word)
            return value;
    throw Error("\"" + word + "\" is no " + what);
}

DirectorKey readKey(const std::string& word)
{
    using enum DirectorKey;
    return readName<DirectorKey>(word,
                                 {{"foul", foul},
                                  {"offside", offside},
                                  {"near_miss", nearMiss},
                                  {"save", save},
                                  {"goal", goal},
                                  {"reel", reel}},
                                 "occasion of a replay");
}

// Several kinds are joined by commas.
std::uint32_t readKinds(const std::string& text)
{
    using enum MomentKind;
    // The result has a bit for each kind of event that fits. Groups may overlap: "pass,lob" is the
    // same as "pass", which includes lobs already. An empty part, as in "goal,,save", is an
    // unknown name and throws.
    std::uint32_t kinds = 0;
    for (const auto part : text | std::views::split(','))
        kinds |= readName<std::uint32_t>(std::string(part.begin(), part.end()),
                                         {{"goal", maskOf(goal)},
                                          {"out", maskOf(ballOut)},
                                          {"woodwork", maskOf(woodwork)},
                                          {"throw_in", maskOf(throwIn)},
                                          {"foul", maskOf(foul)},
                                          {"offside", maskOf(offside)},
                                          {"pass", maskOf(groundPass, lob)},
                                          {"ground_pass", maskOf(groundPass)},
                                          {"lob", maskOf(lob)},
                                          {"header", maskOf(header, headerFromSetPiece)},
                                          {"shot", maskOf(shot, shotFromSetPiece)},
                                          {"kick", maskOf(groundPass, lob, header, heelKick, shot)},
                                          {"reception", maskOf(reception, receptionInAir)},
                                          {"save", maskOf(wildSave, parry, catchOfBall)},
                                          {"parry", maskOf(wildSave, parry)},
                                          {"cross", maskOf(crossFromSetPiece)},
                                          {"free_kick", maskOf(freeKick)},
                                          {"penalty", maskOf(penalty)},
                                          {"chance", maskOf(passForward, chance)}},
                                         "kind of event");
    return kinds;
}

// The grid has four columns, the first at -x, and eight rows, the first at the goal that is attacked.
std::uint32_t readZones(const std::string& word)
{
    // One bit a zone, so each hexadecimal digit is a row and the lowest digit the row at the goal.
    // 0x6 is the middle two columns of the first row; 0x999 the two outer columns of the first
    // three rows; 0xFF0 the whole second and third rows; 0xFFFF the first four rows, half of the
    // eight.
    return readName<std::uint32_t>(word,
                                   {{"anywhere", 0xFFFFFFFF},
                                    {"half", 0x0000FFFF},
                                    {"area", 0x00000006},
                                    {"wing", 0x00000999},
                                    {"distance", 0x00000FF0}},
                                   "part of the pitch");
}

// Both bounds are allowed. Text that is no number and a number out of range give the same message.
std::int32_t readNumber(const std::string& word, int least, int most)
{
    const auto number = NUMBER_read<int>(word);
    if (!number || *number < least || *number > most)
        throw Error("\"" + word + "\" is no number from " + std::to_string(least) + " to " +
                    std::to_string(most));
    return *number;
}

std::int32_t readFrames(const std::string& word)
{
    return readNumber(word, 0, 1000);
}

// Takes per cent and gives fixed point with 16 fraction bits: 100 becomes 65536 and 50 becomes
// 32768. Multiplying first keeps the fraction, and even 400 * 65536 fits in an int.
std::int32_t readSpeed(const std::string& word)
{
    return readNumber(word, 1, 400) * 0x10000 / 100;
}

DirectorLook readLook(const std::string& word)
{
    using enum DirectorLook;
    return readName<DirectorLook>(word,
                                  {{"ball", ball},
                                   {"ball_on_pitch", ballOnPitch},
                                   {"player", playerWaist},
                                   {"player_feet", playerFeet},
                                   {"player_head", playerHead},
                                   {"opponent", opponentWaist},
                                   {"opponent_head", opponentHead},
                                   {"keeper", keeperWaist},
                                   {"keeper_head", keeperHead}},
                                  "thing to look at");
}

// Turns the lines of the scripts into one binary file. readLine collects the current script,
// finishScript appends it to the finished bytes, and finish puts the parts together. All scripts
// share one list of cameras, so a command holds a camera's index instead of its name. Call
// readLine for the lines in order, then finish once.
class DirectorCompiler
{
public:
    // Needs at least one word. A script stays open until the next "script" line or finish, so the
    // end of a source file does not close it.
    void readLine(Words words)
    {
        if (words.front() == "script")
        {
            expect(words, 2);
            // Must come before emplace, which would throw away the script read so far.
            finishScript();
            m_script.emplace().header.key = readKey(words[1]);
            return;
        }
        if (!m_script)
            throw Error("expected \"script OCCASION\"");
        // Pattern and commands are kept apart, so an "after" line may also follow commands; only
        // the order among the "after" lines counts.
        if (words.front() == "after")
            return readPattern(words);
        // One place stays free: a script holds at most kDirectorCommands - 1 written commands, so
        // finishScript's filling up always leaves a default command at its end.
        if (m_script->commands.size() + 1 == kDirectorCommands)
            throw Error("the script is too long");
        m_script->commands.push_back(readCommand(words));
    }

    std::vector<std::byte> finish()
    {
        // No "script" line follows the last script, so it is closed here. This has to happen
        // before m_count and m_scripts are written.
        finishScript();
        std::vector<std::byte> file;
        Forge::appendRecord(file, kDirectorSignature);
        Forge::appendRecord(file, m_count);
        file.insert(file.end(), m_scripts.begin(), m_scripts.end());
        // The table of cameras has a fixed size; unused places become empty names.
        m_cameras.resize(kDirectorCameras);
        for (const std::string& camera : m_cameras)
        {
            // Starts zeroed. As readCamera accepts only names shorter than the array, at least one
            // zero follows each name.
            DirectorCameraName name{};
            std::ranges::copy(camera, name.begin());
            Forge::appendRecord(file, name);
        }
        return file;
    }

private:
    // The script being read. The header's patternLength is filled in only by finishScript, when
    // the pattern is complete.
    struct Script
    {
        DirectorScriptHeader header;
        std::vector<DirectorPatternElement> pattern;
        std::vector<DirectorCommand> commands;
    };

    // The count includes the verb itself, hence one less in the message.
    static void expect(Words words, std::size_t count)
    {
        if (words.size() != count)
            throw Error("\"" + words.front() + "\" needs " + std::to_string(count - 1) + " words after it");
    }

    void readPattern(Words words)
    {
        // Either two words or four with "in" as the third: "after shot,header in area" is one
        // element of the pattern, and without a zone the whole pitch counts.
        if (words.size() != 2 && (words.size() != 4 || words[2] != "in"))
            throw Error("expected \"after KINDS\" or \"after KINDS in ZONE\"");
        if (m_script->pattern.size() == kMostPatternElements)
            throw Error("the pattern is too long");
        m_script->pattern.push_back(
            {readKinds(words[1]), readZones(words.size() == 4 ? words[3] : "anywhere")});
    }

    // Forms with more words are tried first, and what is left must have exactly one word after the
    // verb. Fields that a command doesn't use keep their defaults.
    DirectorCommand readCommand(Words words)
    {
        using enum DirectorOperation;
        const std::string& verb = words.front();
        if (verb == "camera")
            return readCamera(words.subspan(1));
        // "play to goal less 25" holds the mask of the goal event and 25 frames. The mask is cast
        // to a signed field but keeps its bits.
        if (verb == "play" && words.size() == 5 && words[1] == "to" && words[3] == "less")
            return {playUntilBeforeEvent, std::int32_t(readKinds(words[2])), readFrames(words[4])};
        // "end" has to be picked out before readKinds, which would reject it as no kind of event.
        if (verb == "play" && words.size() == 3 && words[1] == "to")
            return words[2] == "end" ? DirectorCommand{playToEnd}
                                     : DirectorCommand{playToEvent, std::int32_t(readKinds(words[2]))};
        if (verb == "rewind" && words.size() == 3 && words[1] == "to")
            return {rewindToEvent, std::int32_t(readKinds(words[2]))};
        // "speed 50 in 25" gives the speed 32768 and 25 frames.
        if (verb == "speed" && words.size() == 4 && words[2] == "in")
            return {changeSpeed, readSpeed(words[1]), readFrames(words[3])};
        if (verb == "fade")
        {
            expect(words, 1);
            return {transition, std::int32_t(Transition::wipe)};
        }
        if (verb == "sketch")
        {
            expect(words, 1);
            return {sketch};
        }
        // A verb with the wrong number of words throws here, even an unknown one; the message at
        // the end is for unknown verbs with one word after them.
        expect(words, 2);
        if (verb == "play")
            return {playFrames, readFrames(words[1])};
        if (verb == "rewind")
            return {rewind, readFrames(words[1])};
        if (verb == "speed")
            return {speed, readSpeed(words[1])};
        if (verb == "look")
            return {look, std::int32_t(readLook(words[1]))};
        throw Error("\"" + verb + "\" is no command");
    }

    // [blend FRAMES] NAME
    DirectorCommand readCamera(Words words)
    {
        DirectorCommand command{DirectorOperation::camera};
        // More than two words are required so that a name is left after the frames. "camera blend
        // 20 goal line" gives 20 frames and the name "goal line", while "camera blend 20" is a
        // camera called "blend 20".
        if (words.size() > 2 && words[0] == "blend")
        {
            command.second = readFrames(words[1]);
            words = words.subspan(2);
        }
        std::string name;
        for (const std::string& word : words)
            name += (name.empty() ? "" : " ") + word;
        // Equal length is refused too, which keeps a place for the closing zero in the file.
        if (name.empty() || name.size() >= std::tuple_size<DirectorCameraName>())
            throw Error("expected a camera's name");
        const auto found = std::ranges::find(m_cameras, name);
        // For a new name this is the list's size, just the index that push_back gives it: after
        // two known cameras, a third gets 2. It must be worked out before push_back, which makes
        // the iterator invalid.
        command.first = std::int32_t(found - m_cameras.begin());
        if (found == m_cameras.end())
            m_cameras.push_back(name);
        if (m_cameras.size() > kDirectorCameras)
            throw Error("the scripts use too many cameras");
        return command;
    }

    // Does nothing when no script is open, so the first "script" line and a run without scripts
    // need no special case.
    void finishScript()
    {
        if (!m_script)
            return;
        // The pattern is written with its real length, so the header has to carry it. The commands
        // need no length, because resize fills each script up to the same number.
        m_script->header.patternLength = std::uint8_t(m_script->pattern.size());
        m_script->commands.resize(kDirectorCommands);
        Forge::appendRecord(m_scripts, m_script->header);
        for (const DirectorPatternElement& element : m_script->pattern)
            Forge::appendRecord(m_scripts, element);
        for (const DirectorCommand& command : m_script->commands)
            Forge::appendRecord(m_scripts, command);
        // Closes the script, so that a later call can't append it a second time.
        m_script.reset();
        if (++m_count > kMostDirectorScripts)
            throw Error("there are too many scripts");
    }

    std::optional<Script> m_script;
    // The finished scripts as bytes, held back because the file's count of scripts comes before
    // them.
    std::vector<std::byte> m_scripts;
    // In the order of first use; commands refer to these places, so the list must not be sorted or
    // thinned out.
    std::vector<std::string> m_cameras;
    std::uint32_t m_count = 0;
};

constexpr const char* kReplayFolder = "content/replays";

void buildDirector(const Forge::Place& place)
{
    // One compiler serves all files, so that they share the cameras and the count. The order of
    // the listed files decides the order of the scripts.
    DirectorCompiler compiler;
    for (const std::string& source : place.list(kReplayFolder, ".txt"))
        Forge::forEachLine(place, source,
                           [&](const std::vector<std::string>& words) { compiler.readLine(words); });
    // Written only after all lines compiled: an Error on the way leaves no partly written result.
    place.write("data/cmn/be/replayz.bin", compiler.finish());
}

const Forge::Registration kDirector({.name = "director",
                                     .summary = "the scripts by which replays are shown",
                                     .sources = {kReplayFolder},
                                     .build = buildDirector});

} // namespace
