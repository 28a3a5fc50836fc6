/*
 * Tests how a cut scene's tree is reduced to a list of shots and how its files are read. shot and
 * choice build trees in memory, and select returns the names of the chosen shots in order. For the
 * files, append lays records end to end as raw bytes; single bytes are then damaged to see the
 * library refuse the whole.
 */
#include "pres/cut_scene/conditions.h"
#include "pres/cut_scene/script_library.h"
#include "system/settings.h"

#include <gtest/gtest.h>

using namespace Animation;

namespace
{

// What the parameter means depends on the choice above the shot: a stadium, a weight, or day or
// night.
SceneNode shot(int name, int parameter = 1)
{
    return {.type = SceneNode::Type::shot, .shot = {.name = std::uint16_t(name)}, .parameter = parameter};
}

SceneNode choice(SceneChoice kind, std::vector<SceneNode> children, int parameter = 1)
{
    return {.type = SceneNode::Type::choice,
            .choice = kind,
            .parameter = parameter,
            .children = std::move(children)};
}

std::vector<int> select(const SceneNode& root, const SceneContext& context = {})
{
    std::vector<int> names;
    for (const SceneNode* const node : NIS_selectShots(std::span(&root, 1), context))
        names.push_back(node->shot.name);
    return names;
}

TEST(CutScenes, ShotsAreChosenByTheTree)
{
    using enum SceneChoice;
    VAR_setint("STADIUM", 5);
    EXPECT_EQ(select(choice(sequence, {shot(1), shot(2), shot(3)})), (std::vector{1, 2, 3}));
    // No child is for stadium 5, so the one with 0 stands in; in the next line a child for 5 goes
    // before it.
    EXPECT_EQ(select(choice(stadium, {shot(1, 3), shot(2, 7), shot(3, 0)})), std::vector{3});
    EXPECT_EQ(select(choice(stadium, {shot(1, 5), shot(3, 0)})), std::vector{1});
    EXPECT_EQ(select(choice(weighted, {shot(1, 0), shot(2, 9)})), std::vector{2});
    // A weight of 0 is never drawn, so with nothing else there is no shot at all.
    EXPECT_TRUE(select(choice(weighted, {shot(1, 0), shot(2, 0)})).empty());
    EXPECT_EQ(select(choice(dayOrNight, {shot(1, 0), shot(2, 1)}), {.night = true}), std::vector{2});
    // 0 stands for day here and is no fallback as it is for stadiums.
    EXPECT_TRUE(select(choice(dayOrNight, {shot(1, 0)}), {.night = true}).empty());
    std::vector<int> shuffled = select(choice(shuffle, {shot(1), choice(sequence, {shot(2), shot(3)})}));
    // The order is random, so only the set is compared: each shot comes exactly once, including
    // both of the nested sequence.
    std::ranges::sort(shuffled);
    EXPECT_EQ(shuffled, (std::vector{1, 2, 3}));
}

// Copies the record's memory as it is, so it suits only plain records laid out as in the file.
template<class Record>
void append(std::vector<std::byte>& file, const Record& record)
{
    const auto bytes = std::as_bytes(std::span(&record, 1));
    file.insert(file.end(), bytes.begin(), bytes.end());
}

TEST(CutScenes, DamagedFilesAreRefused)
{
    std::vector<std::byte> file;
    append(file, ScriptFileHeader{.scripts = 1, .texts = 1});
    append(file, ScriptFileEntry{.kind = 5, .roots = 1, .bodyBytes = 12});
    append(file, std::uint32_t(SceneNodeCode::shot));
    append(file, SceneShotNode{.endFrame = 60});
    append(file, std::array{'a', '\0'});
    ScriptLibrary library;
    ASSERT_TRUE(library.readScripts(file, "test"));
    EXPECT_EQ(library.scripts()[0].roots[0].shot.endFrame, 60);
    // The offsets follow from a header of 8 bytes and an entry of 12, which put the code at 20 and
    // the shot at 24.
    for (const std::size_t place : {2, 8, 18, 20, 24}) // scripts, name, bytes, code, the shot's name
    {
        std::vector<std::byte> damaged = file;
        // 0x63 is 99, far more than the single script and text the file has.
        damaged[place] = std::byte{0x63};
        EXPECT_FALSE(library.readScripts(damaged, "test")) << place;
        // A refused file also clears the scripts read before it.
        EXPECT_TRUE(library.scripts().empty());
    }

    file.clear();
    append(file, ShotFileHeader{.people = 1, .cues = 1, .cameraKeys = 1});
    append(file, ScenePerson{});
    append(file, SceneCue{.kind = SceneCueKind::turnTo, .other = 0});
    append(file, SceneCameraKey{.width = 100});
    EXPECT_TRUE(library.readShot("test", file));
    std::vector<std::byte> damaged = file;
    // The file has one person, so 0 is the only valid index and 9 points past the end.
    damaged[sizeof(ShotFileHeader) + sizeof(ScenePerson) + 6] = std::byte{9}; // the other person
    EXPECT_FALSE(library.readShot("test", damaged));
    EXPECT_FALSE(library.readShot("test", std::span(file).first(file.size() - 1)));
}

} // namespace
