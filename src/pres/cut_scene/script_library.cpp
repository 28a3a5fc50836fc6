#include "pres/cut_scene/script_library.h"

#include "file/archive.h"
#include "file/files.h"
#include "system/byte_reader.h"
#include "system/memory.h"
#include "system/print.h"

#include <numeric>

namespace Animation
{

namespace
{

constexpr int kMostScripts = 256, kDeepestTree = 16;

bool readNode(ByteReader& file, SceneNode& node, int texts, int depth)
{
    const auto code = file.take<std::uint32_t>();
    if (code == std::uint32_t(SceneNodeCode::transition))
    {
        node.type = SceneNode::Type::transition;
        node.transition = file.take<SceneTransitionNode>();
        node.parameter = node.transition.weight;
    }
    else if (code == std::uint32_t(SceneNodeCode::shot))
    {
        node.type = SceneNode::Type::shot;
        node.shot = file.take<SceneShotNode>();
        node.parameter = node.shot.weight;
        if (node.shot.name >= texts || node.shot.startFrame >= node.shot.endFrame)
            return false;
    }
    else
    {
        const std::uint32_t choice = code - std::uint32_t(SceneNodeCode::firstChoice);
        if (choice >= kSceneChoices || depth == kDeepestTree)
            return false;
        node.type = SceneNode::Type::choice;
        node.choice = SceneChoice(choice);
        const auto head = file.take<SceneChoiceNode>();
        node.parameter = head.value;
        for (int i = 0; i < head.children && file.good(); i++)
            if (!readNode(file, node.children.emplace_back(), texts, depth + 1))
                return false;
    }
    return file.good();
}

bool isSound(const SceneText& text)
{
    return std::ranges::find(text, '\0') != text.end();
}

bool isSound(const ScenePerson& person)
{
    return isSound(person.role) && std::uint8_t(person.side) <= std::uint8_t(SceneSide::other) &&
           std::uint8_t(person.casting) < kSceneCastings &&
           std::isfinite(person.x + person.z + person.facing + person.speed);
}

bool isSound(const SceneCue& cue, int people)
{
    const bool needsOther = cue.kind == SceneCueKind::join || cue.kind == SceneCueKind::turnTo ||
                            cue.kind == SceneCueKind::lookAt;
    return std::uint16_t(cue.kind) < kSceneCueKinds && cue.person >= 0 &&
           (cue.person < people || cue.kind >= SceneCueKind::sound) && cue.other < people &&
           (!needsOther || cue.other >= 0) && isSound(cue.move) && std::isfinite(cue.x + cue.z + cue.speed);
}

bool isSound(const SceneCameraKey& key, int people)
{
    const auto sum = std::accumulate(key.eye.begin(), key.eye.end(), 0.0f) +
                     std::accumulate(key.target.begin(), key.target.end(), key.width + key.fieldOfView);
    return key.eyeOf < people && key.targetOf < people && std::isfinite(sum) &&
           (key.width > 0 || key.fieldOfView > 0);
}

} // namespace

bool ScriptLibrary::readScripts(std::span<const std::byte> bytes, std::string_view source)
{
    m_scripts.clear();
    m_texts.clear();
    m_entries.clear();
    ByteReader file(bytes);
    const auto header = file.take<ScriptFileHeader>();
    bool good = header.scripts >= 0 && header.scripts <= kMostScripts && header.texts >= 0;
    std::vector<int> names;
    for (int i = 0; good && i < header.scripts; i++)
    {
        const auto entry = file.take<ScriptFileEntry>();
        ByteReader body(file.takeBytes(std::uint16_t(entry.bodyBytes)));
        SceneScript& script = m_scripts.emplace_back();
        script.kind = CutSceneKind(entry.kind);
        script.key = entry.key;
        names.push_back(entry.name);
        good = file.good() && entry.name >= 0 && entry.name < header.texts;
        for (int root = 0; good && root < entry.roots; root++)
            good = readNode(body, script.roots.emplace_back(), header.texts, 0);
    }
    std::string text;
    while (good && int(m_texts.size()) < header.texts)
    {
        const char letter = char(file.take<std::uint8_t>());
        good = file.good();
        if (letter)
            text += letter;
        else
            m_texts.push_back(std::exchange(text, {}));
    }
    for (std::size_t i = 0; good && i < m_scripts.size(); i++)
        m_scripts[i].name = m_texts[names[i]];
    if (!good)
    {
        PRINT_message("ScriptLibrary - %s is damaged\n", std::string(source).c_str());
        m_scripts.clear();
        m_texts.clear();
    }
    return good;
}

bool ScriptLibrary::readShot(std::string name, std::span<const std::byte> bytes)
{
    ByteReader file(bytes);
    const auto header = file.take<ShotFileHeader>();
    SceneShot shot{.fixed = header.fixed != 0, .sameHeight = header.sameHeight != 0, .anchor = header.anchor};
    if (header.hasBall)
        shot.ball = Vector3{header.ball[0], 0, header.ball[1]};
    shot.people = file.take<ScenePerson>(header.people);
    shot.cues = file.take<SceneCue>(header.cues);
    shot.camera = file.take<SceneCameraKey>(header.cameraKeys);
    const int people = header.people;
    const bool good =
        file.good() && header.signature == ShotFileHeader::kSignature &&
        std::uint8_t(header.anchor) < kSceneAnchors && shot.people.size() <= kMostScenePeople &&
        !shot.camera.empty() && std::isfinite(header.ball[0] + header.ball[1]) &&
        std::ranges::all_of(shot.people, [](const ScenePerson& person) { return isSound(person); }) &&
        std::ranges::all_of(shot.cues, [&](const SceneCue& cue) { return isSound(cue, people); }) &&
        std::ranges::all_of(shot.camera, [&](const SceneCameraKey& key) { return isSound(key, people); });
    if (good)
        m_shots[std::move(name)] = std::move(shot);
    else
        PRINT_message("ScriptLibrary - the shot %s is damaged\n", name.c_str());
    return good;
}

bool ScriptLibrary::load()
{
    constexpr const char *kScripts = "data/cmn/be/script.bin", *kShots = "data/cmn/be/script.big";
    m_shots.clear();
    const auto use = [](const char* path, auto read)
    {
        const LoadedFile file = APP_loadfile("Animation", path);
        if (!file)
        {
            PRINT_message("ScriptLibrary - %s is missing\n", path);
            return false;
        }
        const bool good = read(std::span(static_cast<const std::byte*>(file.data), file.size));
        MEM_free(file.data);
        return good;
    };
    const auto readShots = [&](std::span<const std::byte> bytes)
    {
        const auto archive = Archive::open(bytes, kShots);
        bool good = archive.has_value();
        for (std::uint32_t i = 0; good && i < archive->count(); i++)
        {
            const ArchiveMember member = archive->member(i);
            good = readShot(std::string(member.name), bytes.subspan(member.offset, member.size));
        }
        return good;
    };
    return use(kScripts, [&](std::span<const std::byte> bytes) { return readScripts(bytes, kScripts); }) &&
           use(kShots, readShots);
}

std::span<const CutSceneEntry> ScriptLibrary::entries()
{
    m_entries.clear();
    for (const SceneScript& script : m_scripts)
        m_entries.push_back({script.name, script.kind, script.key, script.timesShown});
    return m_entries;
}

const SceneShot* ScriptLibrary::findShot(const std::string& name) const
{
    const auto found = m_shots.find(name);
    return found == m_shots.end() ? nullptr : &found->second;
}

} // namespace Animation
