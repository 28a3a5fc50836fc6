// The scripts of all cut-scenes and the shots that they are made of. They are read at match entry, so that no
// frame waits for a file.
#pragma once

#include "match/core/presentation.h"
#include "pres/cut_scene/scene_file.h"

#include <map>
#include <span>
#include <string>
#include <vector>

namespace Animation
{

struct SceneNode
{
    enum class Type : std::uint8_t
    {
        transition,
        shot,
        choice
    };
    Type type{};
    SceneTransitionNode transition;
    SceneShotNode shot;
    SceneChoice choice{};
    int parameter = 0; // the weight or value by which a choice takes this node
    std::vector<SceneNode> children;
};

struct SceneScript
{
    std::string name;
    CutSceneKind kind{};
    int key = 0;
    int timesShown = 0;
    std::vector<SceneNode> roots;
};

struct SceneShot
{
    bool fixed = false, sameHeight = false;
    SceneAnchor anchor{};
    std::optional<Vector3> ball;
    std::vector<ScenePerson> people;
    std::vector<SceneCue> cues;
    std::vector<SceneCameraKey> camera;
};

class ScriptLibrary
{
public:
    // Both refuse a damaged file with a message that names it, and then hold nothing.
    bool readScripts(std::span<const std::byte> file, std::string_view source);
    bool readShot(std::string name, std::span<const std::byte> file);
    // Reads script.bin and script.big. Without them there are no cut-scenes.
    bool load();

    std::vector<SceneScript>& scripts() { return m_scripts; }
    // What the match's flow chooses from. The least shown scripts come first.
    std::span<const CutSceneEntry> entries();
    const std::string& text(int index) const { return m_texts[index]; }
    const SceneShot* findShot(const std::string& name) const; // null if there is none

private:
    std::vector<SceneScript> m_scripts;
    std::vector<CutSceneEntry> m_entries;
    std::vector<std::string> m_texts;
    std::map<std::string, SceneShot> m_shots;
};

} // namespace Animation
