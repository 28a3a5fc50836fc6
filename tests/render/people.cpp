/*
 * Checks how players are shaped for drawing: the body scale, the shirt lettering, who is posed
 * anew in a frame, and how the collar bone takes over part of an arm's turn. A round trip of the
 * shadow settings through their text form follows. The configuration is global, so the first two
 * tests load what they need before they call the code; the others carry their state in local
 * objects.
 */
#include "render/format/shadow_file.h"
#include "render/people/appearance.h"
#include "render/people/kit_text.h"
#include "render/people/pose_policy.h"
#include "render/people/shoulders.h"
#include "system/settings.h"

#include "file/config.h"

#include <gtest/gtest.h>

TEST(People, heightScalesWithinItsLimits)
{
    CONFIG_load({});
    for (const auto& [centimetres, scale] : {std::pair(178, 1.0f), {190, 1.0768f}, {160, 0.98f}, {205, 1.1f}})
    {
        ScenePlayer person = {.centimetres = centimetres};
        RM_computeBodyScale(person);
        EXPECT_NEAR(person.heightScale, scale, 1e-4f) << centimetres;
    }
}

TEST(People, shirtsShowTheSurnameInCapitals)
{
    // The key is the character code of x in hexadecimal and the value that of Y. An ordinary
    // capital would be X, so the Y below proves that the setting was used.
    CONFIG_load({"TOUPPER/0078=0x59"});
    EXPECT_EQ(RMPLAYER_shirtName("Müller-Łęcki ß x"), u"MÜLLER-ŁĘCKI ß Y");
    EXPECT_EQ(RMPLAYER_shirtName("É de Vries"), u"DE VRIES");
    CONFIG_load({});
}

TEST(People, distantOnesArePosedInTurns)
{
    constexpr Vector4 kBall = {320, 240}, kFarFromBall = {630, 20};
    PosePolicy policy;
    std::array<bool, 6> posed = {};
    // The first frame poses all six, then three at a time. Whoever was left out in one frame is
    // posed in the next.
    for (const int expected : {6, 3, 3, 3})
    {
        const std::array<bool, 6> before = posed;
        policy.beginFrame(kBall, 640, 480);
        for (std::size_t i = 0; i < posed.size(); ++i)
        {
            posed[i] = policy.decide(kFarFromBall, 10, posed[i]);
            EXPECT_TRUE(posed[i] || before[i]);
        }
        EXPECT_EQ(std::ranges::count(posed, true), expected);
    }
    policy.beginFrame(kBall, 640, 480);
    // The limit is exclusive: at exactly kLivelySpeed, even someone at the ball waits after a
    // posed frame.
    EXPECT_TRUE(policy.decide(kBall, PosePolicy::kLivelySpeed + 1, true));
    EXPECT_FALSE(policy.decide(kBall, PosePolicy::kLivelySpeed, true));
}

TEST(People, shouldersFollowAnArmByHalf)
{
    constexpr int kCollar = 6, kArm = 7;
    constexpr Vector3 kForward = {0, 0, -1}, kOutward = {-1, 0, 0}, kJoint = {-1, 2, 7};
    // 0.55 is more than half a turn. Its half is 0.275; halving the shorter way round would give
    // -0.225.
    for (const auto& [axis, turns] : {std::pair(kForward, 0.2f), {kOutward, 0.45f}, {kForward, 0.55f}})
    {
        Animation::Pose pose;
        pose[kArm] = {.rotation = QUAT_rotation(axis, turns), .translation = kJoint};
        Animation::WorldBones world = Animation::POSE_buildWorldMatrices({}, pose);
        const Vector3 joint = MAT4_transformpoint({}, world[kArm]);
        RMPLAYER_halveShoulders(pose, world);
        // The collar turns about the arm's joint, so the joint itself must not move.
        EXPECT_LT(VEC3_distance(MAT4_transformpoint(kJoint, world[kCollar]), joint), 1e-4f);

        const Vector3 below = MAT4_transformpoint(kJoint - Vector3{0, 1, 0}, world[kCollar]) - joint,
                      expected =
                          MAT4_transformpoint({0, -1, 0}, QUAT_tomatrix(QUAT_rotation(axis, turns / 2)));
        EXPECT_LT(VEC3_distance(below, expected), 1e-4f) << turns;
    }
}

TEST(ShadowFile, isReadAsFarAsItGoes)
{
    ShadowFile written = {.hardCount = 9, .softCount = 2, .footSize = {24, 40}};
    written.hard[1].colour.w = 0.5f;
    written.soft[3].light = {1, 2, 3};
    const std::string text = SHADOWFILE_write(written);
    EXPECT_NE(text.find("\nFoot_Shadow_Max_Distance_Size 40"), text.npos);

    ShadowFile whole;
    EXPECT_TRUE(SHADOWFILE_read(text, whole));
    // The 9 written above is brought down to the number of lights there is room for.
    EXPECT_EQ(whole.hardCount, ShadowFile::kLights);
    EXPECT_EQ(whole.hard[1].colour.w, 0.5f);
    EXPECT_EQ(whole.soft[3].light, written.soft[3].light);

    ShadowFile cut;
    // One character short, the read fails but keeps the values before the cut: only z of {1, 2, 3}
    // is lost.
    EXPECT_FALSE(SHADOWFILE_read(std::string_view(text).substr(0, text.size() - 1), cut));
    EXPECT_EQ(cut.soft[3].light, (Vector3{1, 2, 0}));
}
