/*
 * Checks the making of motion clips from the texts in the source tree, and the readers of those
 * texts. One test generates the recordings twice and compares their encoded bytes. One builds
 * frames by hand, lets plantFeet() change them and measures where the ankles end up. The last
 * feeds short texts to the readers for keys, gaits and recipes and compares the message, or "none"
 * if a text is accepted.
 */
#include "forge/motion/feet.h"
#include "forge/motion/generate.h"
#include "forge/motion/recipe.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace Motion;

static Forge::Place source()
{
    // The folder is derived from the path under which this source was compiled, two levels up, so
    // the tests need the source tree in its place when they run.
    const auto folder = std::filesystem::path(__FILE__).parent_path() / "../..";
    return {folder.string(), {}};
}

TEST(Motion, SameTextsGiveTheSameBytes)
{
    const std::vector<Recording> once = generateRecordings(source()), again = generateRecordings(source());
    // The sizes must agree before the loop, which uses one index for both lists.
    ASSERT_EQ(once.size(), again.size());
    for (std::size_t i = 0; i < once.size(); ++i)
        ASSERT_EQ(encodeClip(once[i].clip), encodeClip(again[i].clip)) << once[i].clip.name;
}

// A figure that slides along for a second and lifts its right foot in the middle.
TEST(Motion, FeetStayWhereTheyStand)
{
    const Body body = readBody(source());
    std::vector<ClipFrame> frames;
    StandingFeet down;
    for (int i = 0; i <= 60; ++i)
    {
        Posture posture;
        // Over the 61 frames the body moves 0.3 ahead, 0.005 a frame, while the angles of the
        // standing legs stay the same. Without planting, both feet would slide along with it.
        posture.ahead = 0.005f * float(i);
        posture.height = 0.93f;
        // The right foot is up in frames 21 to 39, so frames 20 and 40 are the last and the first
        // on the ground, which the distances below rely on.
        const bool lifts = i > 20 && i < 40;
        posture.legs = {
            {{20, 5, 0, 40, 20, 0, 0}, {lifts ? 45.0f : 20.0f, 5, 0, lifts ? 90.0f : 40.0f, 20, 0, 0}}};
        frames.push_back(frameOf(posture));
        // One entry for each frame, left foot first: the left one is marked as standing
        // throughout.
        down.push_back({true, !lifts});
    }
    plantFeet(body, frames, down, StandingFeet(frames.size()));

    const auto ankle = [&](int frame, int side)
    { return placeOnPitch(body, frames[frame])[leg(kAnkle, side)].joint; };
    EXPECT_LT(VEC3_distance(ankle(0, kRight), ankle(20, kRight)), 0.001f);
    EXPECT_LT(VEC3_distance(ankle(40, kRight), ankle(60, kRight)), 0.001f);
    EXPECT_GT(ankle(60, kRight).z - ankle(0, kRight).z, 0.25f); // the lifted foot has moved with the body
    EXPECT_GT(ankle(60, kLeft).z - ankle(0, kLeft).z, 0.25f);   // the standing foot had to take a small step
    for (int i = 1; i <= 60; ++i)
        EXPECT_LT(VEC3_distance(ankle(i, kLeft), ankle(i - 1, kLeft)), 0.07f) << i;
}

TEST(Motion, BrokenTextsAreNamedWithFileAndLine)
{
    constexpr std::string_view kKeys = "keys still\n"
                                       "  0 root 0 0 0 height 0.9 pelvis 0 0 0 back 0 0 0 head 0 0 0\n"
                                       "    left_arm 0 0 0 0 right_arm 0 0 0 0\n"
                                       "    left_leg 0 0 0 0 0 0 0 right_leg 0 0 0 0 0 0 0\n"
                                       "  20\n";
    constexpr std::string_view kGait = "gait walk\nahead\nspeed 0 1\nside\nspeed 0 1\nback\nspeed 0 1\n";
    // The recipes refer to motions by name, so the sources hold one valid gait, "walk", and one
    // valid set of keys, "still". They are read first, outside fault(), and an error in them would
    // end the test.
    Sources sources{.body = readBody(source()), .gaits = readGaits(kGait, "g"), .keys = {}};
    readKeys(sources.keys, kKeys, "k");

    const auto fault = [](const auto& read) -> std::string
    {
        try
        {
            read();
        }
        catch (const Forge::Error& error)
        {
            return error.what();
        }
        return "none";
    };
    const auto inKeys = [&](std::string_view text)
    {
        // Empty motions for each text, so that no case can lean on a name which an earlier one has
        // read.
        KeyedMotions motions;
        return fault([&] { readKeys(motions, text, "k"); });
    };
    EXPECT_EQ(inKeys("keys a\n  0 root 0 0\n"), "k:2: something is missing at the end");
    EXPECT_EQ(inKeys("keys a\n  0 nose 0\n"), "k:2: no part of the body is called \"nose\"");
    EXPECT_EQ(inKeys("keys a\n  0 height 1\n  0 height 1\n"),
              "k:3: this moment comes too late, or the part is there twice");
    // That a part has no key shows only at the end of its motion, so the message gives the last
    // line, not the one with the name.
    EXPECT_EQ(inKeys("keys a\n  0 height 1\n"), "k:2: the motion before has no key for root");
    EXPECT_EQ(inKeys("keys a\n  0 pose sitting\n"), "k:2: no pose is called \"sitting\"");
    EXPECT_EQ(inKeys("pose a\n  height 1\npose b\n  pose a height 0.5\n"), "none");
    EXPECT_EQ(inKeys("keys a\n  holds 0 to 9 hands nose 0 0 0\n"),
              "k:2: a hand holds head, chest, pelvis, knee or pitch");

    // Two speeds, 0 and 1, but only one figure for the cycle.
    EXPECT_EQ(fault([] { readGaits("gait a\nahead\nspeed 0 1\ncycle 1\n", "g"); }),
              "g:4: needs as many figures as there are speeds, and at least two");
    EXPECT_EQ(fault([] { readGaits("gait a like b\n", "g"); }), "g:1: no gait above is called so");

    const auto inRecipes = [&](std::string_view text)
    { return fault([&] { readRecipes(sources, text, "c"); }); };
    EXPECT_EQ(inRecipes("clip a still from walk 1 to walk 0 turn 90\nloops walk way 0 at 0 1\n"), "none");
    // "clip c like bb" is accepted although no line declares bb: "clips b like a" has made it from
    // ab, by putting b in place of the leading a.
    EXPECT_EQ(inRecipes("clip aa still\nclip ab like aa\nclips b like a turn 9\nclip c like bb\n"), "none");
    EXPECT_EQ(inRecipes("clip a like b\n"), "c:1: no clip above is called \"b\"");
    EXPECT_EQ(inRecipes("clip a still meets 1 1 1\n"),
              "c:1: meets needs keys in which a hand touches the ball");
    EXPECT_EQ(inRecipes("clip a jump\n"), "c:1: no key poses are called \"jump\"");
    // The name has ten characters, one more than allowed.
    EXPECT_EQ(inRecipes("clip tenletters still\n"),
              "c:1: \"tenletters\": a clip's name has up to 9 characters and no dot");
    EXPECT_EQ(inRecipes("clip a still\n  turn left\n"), "c:2: \"left\" is no number");
    // A touch at frame 9 lies outside a clip of 8 frames.
    EXPECT_EQ(inRecipes("clip a still touch 9 frames 8\n"),
              "c:1: touch needs frames, and must lie within them");
}
