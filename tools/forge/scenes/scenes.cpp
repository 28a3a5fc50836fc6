// Compiles the cut-scenes. content/scenes/README.md says how they are written.

#include "file/archive.h"
#include "forge/forge.h"
#include "forge/motion/skeleton.h"
#include "forge/records.h"
#include "forge/text/lines.h"
#include "match/core/presentation.h"
#include "match/core/presentation_cues.h"
#include "pres/cut_scene/scene_file.h"
#include "system/angle.h"
#include "system/number.h"

namespace
{

using Forge::Error;
using Motion::kUnitsPerMetre;
using Words = std::span<const std::string>;

constexpr const char* kSceneFolder = "content/scenes";

template<class Value>
Value readName(const std::string& word, std::initializer_list<std::pair<std::string_view, Value>> names,
               const char* what)
{
    for (const auto& [name, value] : names)
        if (name == word)
            return value;
    throw Error("\"" + word + "\" is no " + what);
}

float readNumber(const std::string& word)
{
    const auto number = NUMBER_read<float>(word);
    if (!number || !std::isfinite(*number))
        throw Error("\"" + word + "\" is no number");
    return *number;
}
int readCount(const std::string& word)
{
    constexpr int kMost = 5000;
    const float number = readNumber(word);
    if (number < 0 || number > kMost || number != std::floor(number))
        throw Error("\"" + word + "\" is no whole number from 0 to " + std::to_string(kMost));
    return int(number);
}
float readLength(const std::string& word)
{
    return readNumber(word) * kUnitsPerMetre;
}
float readAngle(const std::string& word)
{
    return readNumber(word) / 360;
}
float readSpeed(const std::string& word)
{
    return readNumber(word) * kUnitsPerMetre / 60;
}

SceneText readText(const std::string& word)
{
    SceneText text{};
    if (word.size() >= text.size())
        throw Error("\"" + word + "\" is too long");
    std::ranges::copy(word, text.begin());
    return text;
}

CutSceneKind readKind(const std::string& word)
{
    using enum CutSceneKind;
    return readName<CutSceneKind>(word,
                                  {{"walk_out", walkOut},
                                   {"period_end", periodEnd},
                                   {"before_penalty", beforePenalty},
                                   {"match_end", matchEnd},
                                   {"goal", goalCelebration},
                                   {"foul", foul},
                                   {"substitution_protest", substitutionProtest},
                                   {"corner", corner},
                                   {"free_kick", freeKick},
                                   {"injury", injury},
                                   {"extra_time", beforeExtraTime},
                                   {"substitution", substitution},
                                   {"shootout_goal", shootoutGoal},
                                   {"shootout_miss", shootoutMiss}},
                                  "occasion of a scene");
}

SceneCasting readCasting(const std::string& word)
{
    using enum SceneCasting;
    return readName<SceneCasting>(word,
                                  {{"anyone", anyone},
                                   {"scorer", charged},
                                   {"goalkeeper", goalkeeper},
                                   {"referee", referee},
                                   {"offender", offender},
                                   {"fouled", fouled},
                                   {"captain", captain},
                                   {"taker", taker},
                                   {"linesman1", firstLinesman},
                                   {"linesman2", secondLinesman},
                                   {"second_taker", secondTaker},
                                   {"best", bestPlayer},
                                   {"substituted", substituted},
                                   {"injured", injured}},
                                  "casting");
}

SceneSide readSide(const std::string& word)
{
    using enum SceneSide;
    return readName<SceneSide>(
        word, {{"random", random}, {"home", home}, {"away", away}, {"own", own}, {"other", other}}, "side");
}

// Flags of category 12 (content/motion/gestures.moves).
std::int32_t readGesture(const std::string& word)
{
    return readName<std::int32_t>(word,
                                  {{"joy", 0x200},
                                   {"won", 0x800},
                                   {"applause", 0x800000},
                                   {"scored", 0x40200},
                                   {"missed", 0x201000},
                                   {"conceded", 0x1000000},
                                   {"lost", 0x1800},
                                   {"protest", 0x2010000}},
                                  "gesture");
}

PresentationCue readSound(const std::string& word)
{
    return readName<PresentationCue>(word,
                                     {{"introduction", kIntroductionCue},
                                      {"yellow_card", kYellowCardCue},
                                      {"red_card", kRedCardCue},
                                      {"champions", kTrophyCue},
                                      {"remark", kFirstRemarkCue},
                                      {"cheer", kCheerCue},
                                      {"boos", kBoosCue},
                                      {"cheering", kCheeringCue},
                                      {"loud_cheering", kLoudCheeringCue},
                                      {"anger", kAngerCue},
                                      {"loud_anger", kLoudAngerCue},
                                      {"arguing", kArguingCue},
                                      {"loud_arguing", kLoudArguingCue},
                                      {"rejoicing", kRejoicingCue},
                                      {"loud_rejoicing", kLoudRejoicingCue},
                                      {"tunnel", kTunnelCue},
                                      {"home_anthem", kHomeAnthemCue},
                                      {"away_anthem", kAwayAnthemCue}},
                                     "sound");
}

struct Shot
{
    int frames = 0;
    ShotFileHeader header;
    std::vector<std::string> roles;
    std::vector<ScenePerson> people;
    std::vector<SceneCue> cues;
    std::vector<SceneCameraKey> camera;

    int personCalled(const std::string& role) const
    {
        const auto found = std::ranges::find(roles, role);
        if (found == roles.end())
            throw Error("nobody is called " + role);
        return int(found - roles.begin());
    }
    // "home*" stands for all whose names begin with "home".
    std::vector<int> peopleCalled(const std::string& role) const
    {
        if (!role.ends_with('*'))
            return {personCalled(role)};
        std::vector<int> found;
        for (std::size_t i = 0; i < roles.size(); i++)
            if (roles[i].starts_with(role.substr(0, role.size() - 1)))
                found.push_back(int(i));
        if (found.empty())
            throw Error("nobody's name begins like " + role);
        return found;
    }
};

struct Script
{
    std::string name;
    CutSceneKind kind{};
    std::vector<int> keys;
    std::vector<std::byte> body;
    int roots = 0;
    std::vector<std::size_t> openChoices; // where their numbers of children stand
};

// Takes words from the front of a line.
class Reader
{
public:
    explicit Reader(Words words) : m_words(words) {}

    bool done() const { return m_words.empty(); }
    const std::string& next(const char* what)
    {
        if (m_words.empty())
            throw Error(std::string("expected ") + what);
        const std::string& word = m_words.front();
        m_words = m_words.subspan(1);
        return word;
    }
    bool skip(std::string_view word)
    {
        if (m_words.empty() || m_words.front() != word)
            return false;
        m_words = m_words.subspan(1);
        return true;
    }
    void expect(std::string_view word)
    {
        if (!skip(word))
            throw Error("expected \"" + std::string(word) + "\"");
    }
    void expectEnd() const
    {
        if (!m_words.empty())
            throw Error("\"" + m_words.front() + "\" is too much");
    }

private:
    Words m_words;
};

class SceneCompiler
{
public:
    void readLine(Words words)
    {
        Reader line(words);
        const std::string& first = line.next("a word");
        if (first == "script")
            beginScript(line);
        else if (first == "scene")
            beginShot(line);
        else if (m_inShot)
            readShotLine(first, line);
        else if (!m_scripts.empty())
            readScriptLine(first, line);
        else
            throw Error("expected \"script\" or \"scene\"");
        line.expectEnd();
    }

    void write(const Forge::Place& place)
    {
        place.write("data/cmn/be/script.bin", compileScripts());
        std::vector<ArchiveSource> members;
        for (const auto& [name, shot] : m_shots)
            members.push_back({name, compileShot(name, shot)});
        place.write("data/cmn/be/script.big", BIG_build(members));
    }

private:
    int textNumber(const std::string& text)
    {
        const auto found = std::ranges::find(m_texts, text);
        if (found != m_texts.end())
            return int(found - m_texts.begin());
        m_texts.push_back(text);
        return int(m_texts.size()) - 1;
    }

    // --- scripts

    void beginScript(Reader& line)
    {
        closeScript();
        m_inShot = false;
        Script& script = m_scripts.emplace_back();
        script.name = line.next("the script's name");
        line.expect("for");
        script.kind = readKind(line.next("the occasion"));
        while (!line.done())
            script.keys.push_back(readCount(line.next("a key")));
        if (script.keys.empty())
            script.keys.push_back(0);
    }

    void closeScript() const
    {
        if (!m_scripts.empty() && !m_scripts.back().openChoices.empty())
            throw Error("a choice of the last script has no \"end\"");
    }

    // Counts a node as a root or as a child of the innermost open choice.
    void beginNode(Script& script, SceneNodeCode code, std::uint32_t choice = 0)
    {
        if (script.openChoices.empty())
            script.roots++;
        else
        {
            const std::size_t at = script.openChoices.back();
            std::uint16_t children;
            std::memcpy(&children, &script.body[at], sizeof children);
            children++;
            std::memcpy(&script.body[at], &children, sizeof children);
        }
        Forge::appendRecord(script.body, std::uint32_t(code) + choice);
    }

    void readScriptLine(const std::string& first, Reader& line)
    {
        Script& script = m_scripts.back();
        if (first == "end")
        {
            if (script.openChoices.empty())
                throw Error("there is no choice to end");
            return script.openChoices.pop_back();
        }
        if (first == "show")
        {
            const std::string& name = line.next("a scene's name");
            const int weight = line.skip("weight") ? readCount(line.next("a weight")) : 1;
            beginNode(script, SceneNodeCode::shot);
            m_uses.push_back({name, m_scripts.size() - 1, script.body.size()});
            return Forge::appendRecord(
                script.body, SceneShotNode{std::uint16_t(textNumber(name)), 0, 0, std::uint16_t(weight)});
        }
        if (first == "fade")
        {
            beginNode(script, SceneNodeCode::transition);
            return Forge::appendRecord(
                script.body, SceneTransitionNode{std::uint16_t(Transition::fadeFromBlack), 30, 1, 0});
        }
        const auto choice = readName<SceneChoice>(first,
                                                  {{"all", SceneChoice::sequence},
                                                   {"shuffled", SceneChoice::shuffle},
                                                   {"one", SceneChoice::weighted},
                                                   {"by_stadium", SceneChoice::stadium},
                                                   {"by_star", SceneChoice::starPlayer},
                                                   {"by_light", SceneChoice::dayOrNight},
                                                   {"by_side", SceneChoice::side},
                                                   {"by_result", SceneChoice::result}},
                                                  "line of a script");
        beginNode(script, SceneNodeCode::firstChoice, std::uint32_t(choice));
        const int weight = line.skip("weight") ? readCount(line.next("a weight")) : 1;
        Forge::appendRecord(script.body, SceneChoiceNode{std::uint16_t(weight), 0});
        script.openChoices.push_back(script.body.size() - sizeof(std::uint16_t));
    }

    std::vector<std::byte> compileScripts()
    {
        closeScript();
        for (const Use& use : m_uses)
        {
            const auto shot = m_shots.find(use.shot);
            if (shot == m_shots.end())
                throw Error(std::string(kSceneFolder) + ": there is no scene " + use.shot);
            SceneShotNode node;
            std::byte* const at = &m_scripts[use.script].body[use.at];
            std::memcpy(&node, at, sizeof node);
            node.endFrame = std::uint16_t(shot->second.frames);
            std::memcpy(at, &node, sizeof node);
        }
        std::vector<std::byte> entries;
        int count = 0;
        for (const Script& script : m_scripts)
            for (const int key : script.keys)
            {
                const std::string name = script.name + (script.keys.size() > 1 ? std::to_string(key) : "");
                Forge::appendRecord(entries, ScriptFileEntry{.name = std::int16_t(textNumber(name)),
                                                             .kind = std::int16_t(script.kind),
                                                             .key = std::int16_t(key),
                                                             .roots = std::int16_t(script.roots),
                                                             .bodyBytes = std::int16_t(script.body.size())});
                entries.insert(entries.end(), script.body.begin(), script.body.end());
                count++;
            }
        std::vector<std::byte> file;
        Forge::appendRecord(
            file, ScriptFileHeader{.scripts = std::int16_t(count), .texts = std::int16_t(m_texts.size())});
        file.insert(file.end(), entries.begin(), entries.end());
        for (const std::string& text : m_texts)
            for (std::size_t i = 0; i <= text.size(); i++)
                file.push_back(std::byte(text.c_str()[i]));
        return file;
    }

    // --- shots

    void beginShot(Reader& line)
    {
        const std::string name = line.next("the scene's name");
        if (m_shots.contains(name))
            throw Error("there are two scenes " + name);
        m_shot = &m_shots[name];
        m_shot->frames = readCount(line.next("its length in frames"));
        m_inShot = true;
        // "like OTHER" takes over everything, and the lines below add to it.
        if (line.skip("like"))
        {
            const auto other = m_shots.find(line.next("another scene"));
            if (other == m_shots.end())
                throw Error("there is no such scene above");
            const int frames = m_shot->frames;
            *m_shot = other->second;
            m_shot->frames = frames;
        }
    }

    void addPerson(const std::string& role, ScenePerson person)
    {
        if (std::ranges::count(m_shot->roles, role))
            throw Error("two people are called " + role);
        if (m_shot->people.size() == kMostScenePeople)
            throw Error("there are too many people");
        person.role = readText(role);
        m_shot->roles.push_back(role);
        m_shot->people.push_back(person);
    }

    static void readStart(Reader& line, ScenePerson& person)
    {
        line.expect("at");
        person.x = readLength(line.next("x"));
        person.z = readLength(line.next("z"));
        line.expect("facing");
        person.facing = readAngle(line.next("an angle"));
        if (line.skip("speed"))
            person.speed = readSpeed(line.next("a speed"));
    }

    // The captain leads his side, and the goalkeeper follows him.
    void readRow(Reader& line)
    {
        const std::string name = line.next("a name");
        const int count = readCount(line.next("how many"));
        line.expect("of");
        const SceneSide side = readSide(line.next("a side"));
        ScenePerson person{.side = side};
        line.expect("step");
        const float dx = readLength(line.next("x")), dz = readLength(line.next("z"));
        readStart(line, person);
        for (int i = 0; i < count; i++)
        {
            person.casting = i == 0   ? SceneCasting::captain
                             : i == 1 ? SceneCasting::goalkeeper
                                      : SceneCasting::anyone;
            addPerson(name + std::to_string(i + 1), person);
            person.x += dx;
            person.z += dz;
        }
    }

    void readShotLine(const std::string& first, Reader& line)
    {
        if (first == "fixed")
            m_shot->header.fixed = 1;
        else if (first == "same")
        {
            line.expect("height");
            m_shot->header.sameHeight = 1;
        }
        else if (first == "near")
            m_shot->header.anchor = readName<SceneAnchor>(line.next("a line"),
                                                          {{"touch_line", SceneAnchor::touchLine},
                                                           {"goal_line", SceneAnchor::goalLine},
                                                           {"corner", SceneAnchor::corner}},
                                                          "line of the pitch");
        else if (first == "ball")
        {
            m_shot->header.hasBall = 1;
            m_shot->header.ball[0] = readLength(line.next("x"));
            m_shot->header.ball[1] = readLength(line.next("z"));
        }
        else if (first == "person")
        {
            const std::string role = line.next("a name");
            ScenePerson person;
            line.expect("is");
            person.casting = readCasting(line.next("a casting"));
            person.side = line.skip("of") ? readSide(line.next("a side")) : SceneSide::own;
            readStart(line, person);
            addPerson(role, person);
        }
        else if (first == "row")
            readRow(line);
        else if (first == "camera" || first == "cut")
            readCamera(first == "cut", line);
        else
            readCue(readCount(first), line);
    }

    void readCamera(bool cut, Reader& line)
    {
        SceneCameraKey key{.frame = std::int16_t(readCount(line.next("a frame"))), .cut = cut};
        const auto readPoint = [&](std::array<float, 3>& point, std::int16_t& person)
        {
            for (float& axis : point)
                axis = readLength(line.next("a coordinate"));
            if (line.skip("of"))
                person = std::int16_t(m_shot->personCalled(line.next("a name")));
        };
        line.expect("from");
        readPoint(key.eye, key.eyeOf);
        line.expect("look");
        readPoint(key.target, key.targetOf);
        if (line.skip("lens"))
            key.fieldOfView = readAngle(line.next("an angle")) * kRadiansPerTurn;
        else
        {
            line.expect("wide");
            key.width = readLength(line.next("a width"));
        }
        if (!m_shot->camera.empty() && m_shot->camera.back().frame >= key.frame)
            throw Error("the camera's keys must stand in the order of their frames");
        m_shot->camera.push_back(key);
    }

    void readCue(int frame, Reader& line)
    {
        SceneCue cue{.frame = std::int16_t(frame)};
        const std::string who = line.next("a name");
        if (who == "sound" || who == "crowd")
        {
            cue.kind = who == "sound" ? SceneCueKind::sound : SceneCueKind::crowd;
            cue.number = who == "sound" ? readSound(line.next("a sound")) : readCount(line.next("a number"));
            m_shot->cues.push_back(cue);
            return;
        }
        const std::string& verb = line.next("what happens");
        bool relative = false;
        const auto readPlace = [&]
        {
            cue.x = readLength(line.next("x"));
            cue.z = readLength(line.next("z"));
            line.expect("at");
            cue.speed = readSpeed(line.next("a speed"));
        };
        const auto readOther = [&] { cue.other = std::int16_t(m_shot->personCalled(line.next("a name"))); };
        if (verb == "go")
        {
            cue.kind = SceneCueKind::go;
            relative = line.skip("by");
            readPlace();
        }
        else if (verb == "join")
        {
            cue.kind = SceneCueKind::join;
            readOther();
            readPlace();
        }
        else if (verb == "face")
        {
            cue.kind = SceneCueKind::face;
            cue.x = readAngle(line.next("an angle"));
        }
        else if (verb == "turn")
        {
            cue.kind = SceneCueKind::turnTo;
            line.expect("to");
            readOther();
        }
        else if (verb == "look")
        {
            cue.kind = SceneCueKind::lookAt;
            line.expect("at");
            readOther();
        }
        else if (verb == "card" || verb == "cup")
            cue.kind = verb == "card" ? SceneCueKind::card : SceneCueKind::cup;
        else if (verb == "award")
            cue.kind = SceneCueKind::award;
        else if (verb == "carry" || verb == "place")
            cue.kind = verb == "carry" ? SceneCueKind::carry : SceneCueKind::place;
        else if (verb == "kick")
        {
            cue.kind = SceneCueKind::kick;
            cue.move = readText(line.next("a move"));
            line.expect("to");
            cue.x = readLength(line.next("x"));
            cue.z = readLength(line.next("z"));
            line.expect("in");
            cue.number = std::max(readCount(line.next("how many frames")), 1);
            cue.speed = line.skip("high");
        }
        else if (verb == "play")
        {
            cue.kind = SceneCueKind::play;
            cue.move = readText(line.next("a move"));
        }
        else if (verb == "gesture")
        {
            cue.kind = SceneCueKind::play;
            cue.number = readGesture(line.next("a gesture"));
        }
        else
            throw Error("\"" + verb + "\" is nothing that people do");
        for (const int person : m_shot->peopleCalled(who))
        {
            SceneCue own = cue;
            own.person = std::int16_t(person);
            if (relative)
            {
                own.x += m_shot->people[person].x;
                own.z += m_shot->people[person].z;
            }
            m_shot->cues.push_back(own);
        }
    }

    static std::vector<std::byte> compileShot(const std::string& name, Shot shot)
    {
        if (shot.camera.empty())
            throw Error(std::string(kSceneFolder) + ": the scene " + name + " has no camera");
        std::ranges::stable_sort(shot.cues, {}, &SceneCue::frame);
        shot.header.people = std::uint16_t(shot.people.size());
        shot.header.cues = std::uint16_t(shot.cues.size());
        shot.header.cameraKeys = std::uint16_t(shot.camera.size());
        std::vector<std::byte> file;
        Forge::appendRecord(file, shot.header);
        const auto append = [&](const auto& records)
        {
            for (const auto& record : records)
                Forge::appendRecord(file, record);
        };
        append(shot.people);
        append(shot.cues);
        append(shot.camera);
        return file;
    }

    struct Use
    {
        std::string shot;
        std::size_t script, at; // of its SceneShotNode
    };

    std::vector<Script> m_scripts;
    std::map<std::string, Shot> m_shots;
    std::vector<std::string> m_texts;
    std::vector<Use> m_uses;
    Shot* m_shot = nullptr;
    bool m_inShot = false;
};

void buildScenes(const Forge::Place& place)
{
    SceneCompiler compiler;
    for (const std::string& source : place.list(kSceneFolder, ".txt"))
        Forge::forEachLine(place, source,
                           [&](const std::vector<std::string>& words) { compiler.readLine(words); });
    compiler.write(place);
}

const Forge::Registration kScenes({.name = "scenes",
                                   .summary = "the cut-scenes: walk-outs, celebrations, cards and the like",
                                   .sources = {kSceneFolder},
                                   .build = buildScenes});

} // namespace
