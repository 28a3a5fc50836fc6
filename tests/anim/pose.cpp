#include "anim/pose.h"
#include "file/archive.h"
#include "forge/motion/clip.h"
#include "forge/motion/skeleton_file.h"
#include "system/angle.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace Animation;

namespace
{

const Motion::Body& body()
{
    const auto source = std::filesystem::path(__FILE__).parent_path() / "../..";
    static const Motion::Body kBody = Motion::readBody(Forge::Place(source.string(), {}));
    return kBody;
}

// The players' skeleton, with a hand clip, and an engine with some clips.
class PoseEngine : public testing::Test
{
protected:
    static std::vector<std::byte> skeletonArchive()
    {
        const std::string_view shapes = "FIST_hands left_index 0 0 -90\nWINK_face left_eye 10 0 0\n";
        return BIG_build(
            std::vector<ArchiveSource>{{"!skel.o", Motion::encodeSkeleton(body())},
                                       {"!qvgl", Motion::encodeFacesAndHands(body(), shapes, "shapes")}});
    }
    bool load(std::span<const Motion::Clip> clips, std::string_view source = "clips")
    {
        return POSE_loadAnimationNames(engine, Motion::encodeClips(body(), clips), source);
    }
    Vector3 bone(const Pose& pose, std::string_view name) const
    {
        const Matrix44 at = POSE_boneWorldMatrix(Motion::findBone(body(), name), {}, pose);
        return Vector3{at[3][0], at[3][1], at[3][2]} / Motion::kUnitsPerMetre;
    }

    MOQvglAnim match{skeletonArchive()};
    MOPoseEngine engine{match};
};

void expectNear(Vector3 a, Vector3 b, const std::string& what, float tolerance = 0.001f)
{
    EXPECT_LT(VEC3_distance(a, b), tolerance)
        << what << ": " << a.x << " " << a.y << " " << a.z << ", not " << b.x << " " << b.y << " " << b.z;
}

// He walks a quarter circle to the left, his left arm lifted forward and his right knee to the side.
Motion::Clip turningClip()
{
    Motion::Clip clip{.name = "TURN", .framesPerSecond = 60, .frames = {}};
    for (int i = 0; i <= 20; ++i)
    {
        Motion::ClipFrame frame;
        frame.heading = 0.25f * float(i) / 20;
        const auto [sine, cosine] = MATH_sincos(frame.heading);
        frame.rootX = 2 * (1 - cosine);
        frame.rootZ = 2 * sine;
        frame.pelvis = {0.1f, 0.9f, 0};
        frame.ball = {0, 0.11f, 0.5f};
        frame.rotations[7] = QUAT_rotation({1, 0, 0}, -0.25f);
        frame.rotations[22] = QUAT_rotation({0, 0, 1}, -0.125f);
        clip.frames.push_back(frame);
    }
    return clip;
}

} // namespace

TEST_F(PoseEngine, plays_what_a_clip_says)
{
    ASSERT_TRUE(load(std::vector{turningClip()}));
    const PoseAnimation* clip = POSE_findAnimation(engine, "TURN");
    ASSERT_TRUE(clip);
    EXPECT_FALSE(POSE_findAnimation(engine, "OTHER"));

    // Where the way leads, and the ball with it, between frames as well.
    for (const bool mirror : {false, true})
    {
        const float side = mirror ? -1 : 1;
        EXPECT_NEAR(POSE_getFacingAt(*clip, 42, mirror), side * 0.13125f, 0.001f);
        expectNear(POSE_getFirstVectorAt(*clip, 80, mirror) / Motion::kUnitsPerMetre, {side * 2, 0, 2},
                   "root");
        expectNear(POSE_getSecondVectorAt(*clip, 200, mirror) / Motion::kUnitsPerMetre,
                   {side * 2.5f, 0.11f, 2}, "ball");
    }

    struct Case
    {
        bool mirror;
        float time, turn; // where the clip begins to look
        const char* bone;
        Vector3 place; // from the root, in the axes of where he looks then
    };
    const float hand = 0.48f + 0.15f + 0.9f, knee = 0.42f * 0.70711f;
    for (const Case& test : {
             Case{false, 0, 0, "left_wrist", {0.26f, hand, 0.60f}},
             Case{true, 0, 0, "right_wrist", {-0.26f, hand, 0.60f}},
             Case{false, 80, 0, "left_wrist", {0.26f, hand, 0.60f}},
             Case{true, 40, 0.3f, "right_wrist", {-0.26f, hand, 0.60f}},
             Case{false, 33, -0.4f, "right_knee", {0.013f - knee, 0.89f - knee, 0}},
             Case{true, 80, 0, "left_knee", {knee - 0.013f, 0.89f - knee, 0}},
         })
    {
        PoseRef node = engine.nodes.take(PoseNode::Kind::animation);
        node->animation = clip;
        node->mirror = test.mirror;
        node->time = test.time;
        node->turn = test.turn;
        Pose pose = engine.defaultPose;
        POSE_evaluateNode(*node, pose, 0);
        const float looks = test.turn + POSE_getFacingAt(*clip, test.time, test.mirror);
        POSE_turnRoot(pose, -looks);
        expectNear(bone(pose, test.bone), test.place,
                   test.bone + std::string(" at ") + std::to_string(test.time), 0.004f);
    }
}
