/*
 * Checks the pose engine with clips whose poses can be worked out by hand. Clips are encoded,
 * loaded under a source name and found again by name; nodes from the engine's pool are then
 * evaluated onto a copy of the default pose, and bone places are compared in metres. Other tests
 * cover blending and the return of nodes to the pool, hand shapes, twists of the upper body,
 * archives that replace each other's clips, packed frames and damaged data. Angles are whole
 * turns, and x points to his left.
 */
#include "anim/pose/pose.h"
#include "anim/body.h"
#include "file/archive.h"
#include "forge/motion/clip.h"
#include "forge/motion/faces_and_hands.h"
#include "forge/motion/skeleton_file.h"
#include "system/angle.h"

#include <gtest/gtest.h>

using namespace Animation;

namespace
{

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
    // `source` is the name under which these clips can later be unloaded again.
    bool load(std::span<const Motion::Clip> clips, std::string_view source = "clips")
    {
        return POSE_loadAnimationNames(engine, Motion::encodeClips(body(), clips), source);
    }
    // In metres.
    Vector3 bone(const Pose& pose, std::string_view name) const
    {
        std::array<Matrix44, kPoseBones> world;
        match.skeleton->BuildWorldMatrices(pose, world);
        // The last row of a world matrix holds the bone's place.
        const Matrix44& at = world[Motion::findBone(body(), name)];
        return Vector3{at[3][0], at[3][1], at[3][2]} / Motion::kUnitsPerMetre;
    }

    // The engine is built from `match`, so `match` must stay declared before it.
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
        // The circle has a radius of 2 m and its centre 2 m to his left. After the last frame he
        // stands at x = 2, z = 2 and looks along x.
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
        // Time runs in steps of 1/240 second, four to a frame of this clip. 42 is therefore frame
        // 10.5, where the heading is 0.25 * 10.5 / 20 = 0.13125.
        EXPECT_NEAR(POSE_getFacingAt(*clip, 42, mirror), side * 0.13125f, 0.001f);
        expectNear(POSE_getFirstVectorAt(*clip, 80, mirror) / Motion::kUnitsPerMetre, {side * 2, 0, 2},
                   "root");
        // 200 lies beyond the end at 80, so the last frame holds. The ball is 0.5 m ahead of him
        // there, and as he looks along x by then, it lies at 2 + 0.5 = 2.5.
        expectNear(POSE_getSecondVectorAt(*clip, 200, mirror) / Motion::kUnitsPerMetre,
                   {side * 2.5f, 0.11f, 2}, "ball");
    }

    struct Case
    {
        bool mirror;
        float time, turn; // `turn` is the direction in which the clip begins
        const char* bone;
        Vector3 place; // from the root, in the axes of where he looks then
    };
    // The hand's height includes the pelvis at 0.9 m. The thigh of 0.42 m is lifted by an eighth
    // of a turn, so it reaches 0.42 * 0.70711 = 0.297 m sideways and as far down.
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
        // Turning the root back by the direction he looks in removes both the starting turn and
        // the heading of the clip. That is why the wrist is expected at the same place at times 0
        // and 80.
        POSE_turnRoot(pose, -looks);
        expectNear(bone(pose, test.bone), test.place,
                   test.bone + std::string(" at ") + std::to_string(test.time), 0.004f);
    }
}

TEST_F(PoseEngine, mixes_trees)
{
    // Two bodies that stand still, a metre apart, one with a lifted arm.
    std::vector<Motion::Clip> clips = {turningClip(), turningClip()};
    for (const int i : {0, 1})
    {
        clips[i].name = i ? "RIGHT" : "LEFT";
        auto& frames = clips[i].frames;
        // One frame without the turn or the knee is left, so the two clips differ only in the
        // pelvis and the left arm.
        frames.resize(1);
        frames[0].pelvis = {i ? -0.5f : 0.5f, 1, 0};
        frames[0].rotations = {};
        frames[0].rotations[7] = QUAT_rotation({1, 0, 0}, i ? -0.25f : 0);
    }
    ASSERT_TRUE(load(clips));
    const auto play = [&](const char* name)
    {
        PoseRef node = engine.nodes.take(PoseNode::Kind::animation);
        node->animation = POSE_findAnimation(engine, name);
        return node;
    };
    PoseRef blend = engine.nodes.take(PoseNode::Kind::blend);
    blend->a = play("LEFT");
    blend->b = play("RIGHT");
    blend->lastBone = 25;

    struct Case
    {
        float weight, threshold, pelvis, armForward;
    };
    // Without a threshold the weight mixes the two: at 0.5 the pelvis is in the middle and the arm
    // at 45 degrees, with a sine of 0.70711. A threshold snaps to one side: 0.5 with 0.6 gives
    // RIGHT alone, and 0.1 with 0.2 gives LEFT alone.
    for (const Case& test : {Case{0, 0, 0.5f, 0}, Case{0.5f, 0, 0, 0.70711f}, Case{1, 0, -0.5f, 1},
                             Case{0.5f, 0.6f, -0.5f, 1}, Case{0.1f, 0.2f, 0.5f, 0}})
    {
        blend->weight = test.weight;
        Pose pose = engine.defaultPose;
        POSE_evaluateNode(*blend, pose, test.threshold);
        EXPECT_NEAR(bone(pose, "pelvis").x, test.pelvis, 0.001f) << test.weight;
        // Dividing by the 0.33 m of the upper arm turns its forward reach into the sine of the
        // lift.
        EXPECT_NEAR((bone(pose, "left_elbow") - bone(pose, "left_shoulder")).z / 0.33f, test.armForward,
                    0.002f)
            << test.weight;
    }

    // Whatever is still shown goes back when the last one lets go of it.
    std::vector<PoseRef> all;
    // The pool gives null when it is empty. The nodes must be kept in `all`, or each would go back
    // at once and the loop would not end.
    while (PoseRef node = engine.nodes.take(PoseNode::Kind::turn))
        all.push_back(node);
    EXPECT_EQ(all.size(), 597u);
    // Letting go of the blend also lets go of its two children. These three and the 597 taken
    // before make up a pool of 600.
    blend = nullptr;
    int freed = 0;
    for (; PoseRef node = engine.nodes.take(PoseNode::Kind::turn); ++freed)
        all.push_back(node);
    EXPECT_EQ(freed, 3);
}

TEST_F(PoseEngine, puts_on_faces_and_hands)
{
    const int fist = POSE_findBankClip(engine, ClipKind::firstHand, "FIST");
    ASSERT_GE(fist, 0);
    // The name is looked up without its ending and within one kind, so a hand shape is not found
    // as a face.
    EXPECT_EQ(POSE_findBankClip(engine, ClipKind::face, "FIST"), -1);
    for (const ClipKind kind : {ClipKind::firstHand, ClipKind::secondHand})
        for (const bool mirror : {false, true})
        {
            PoseRef node = engine.nodes.take(PoseNode::Kind::bankClip);
            node->channel = QVGLANIM_createChannel(match.bank->record(fist));
            node->clipKind = kind;
            node->mirror = mirror;
            Pose pose = engine.defaultPose;
            POSE_evaluateNode(*node, pose, 0);
            // One hand's finger points to the body, the other one's down.
            const bool left = (kind == ClipKind::secondHand) != mirror;
            const auto points = [&](const std::string& side)
            { return bone(pose, side + "_index_tip") - bone(pose, side + "_index"); };
            const std::string which = std::to_string(int(kind)) + (mirror ? " mirrored" : "");
            // The finger is 0.042 m long. Bent by 90 degrees it points towards the body, which is
            // -x for the left hand and +x for the right; the other hand keeps it hanging down.
            expectNear(points("left"), left ? Vector3{-0.042f, 0, 0} : Vector3{0, -0.042f, 0}, which);
            expectNear(points("right"), left ? Vector3{0, -0.042f, 0} : Vector3{0.042f, 0, 0}, which);
        }
}

TEST_F(PoseEngine, turns_chest_and_head_to_what_he_looks_at)
{
    const auto nose = [&](const Pose& pose) { return bone(pose, "upper_lip") - bone(pose, "head"); };
    Pose pose = engine.defaultPose;
    POSE_twistUpperBodySplit(pose, 0.125f);
    EXPECT_NEAR(MATH_atan2(nose(pose).x, nose(pose).z), 0.125f, 0.001f); // to his left
    // Starts afresh, as the twist above changed the pose in place.
    pose = engine.defaultPose;
    const float level = nose(pose).y;
    POSE_twistUpperBody(pose, 0.05f);
    EXPECT_LT(nose(pose).y, level - 0.04f); // down
}

TEST_F(PoseEngine, later_archives_bring_other_clips_until_they_go)
{
    Motion::Clip clip = turningClip();
    ASSERT_TRUE(load(std::vector{clip}, "first"));
    const PoseAnimation* animation = POSE_findAnimation(engine, "TURN");
    clip.frames.resize(1);
    ASSERT_TRUE(load(std::vector{clip}, "second"));
    // The pointer from the first load stays good and now shows the single frame of the later
    // archive. Once that archive is unloaded, the 21 frames of the first one come back.
    EXPECT_EQ(animation->clip()->count, 1);
    POSE_unloadAnimationNames(engine, "second");
    EXPECT_EQ(animation->clip()->count, 21);
    POSE_unloadAnimationNames(engine, "first");
    EXPECT_FALSE(POSE_findAnimation(engine, "TURN"));
}

// The same clip with its frames packed: each value as what it changed by, in 12 bits.
static std::vector<std::byte> packed(std::span<const std::byte> whole)
{
    // A row has 117 words: 10 that stay as they are and 107 values. The packed head of 45 + 107 +
    // 1 = 153 bytes replaces the 48 bytes of the whole clip and carries the widths of the values.
    constexpr std::size_t kValues = 107, kRow = 117, kWidth = 12, kHead = 45 + kValues + 1;
    std::vector<std::int16_t> rows((whole.size() - 48) / 2);
    std::memcpy(rows.data(), &whole[48], rows.size() * 2);

    std::vector<std::byte> file(whole.begin(), whole.begin() + 45);
    // Fills the rest of the head with the width 12, so each value uses the same number of bits.
    file.resize(kHead, std::byte(kWidth));
    file[2] = std::byte(kHead);
    file[15] = {};
    const auto add = [&](std::span<const std::int16_t> words)
    { file.insert(file.end(), std::as_bytes(words).begin(), std::as_bytes(words).end()); };
    // The first row is stored whole, because the later ones only say how they differ from the row
    // before.
    add(std::span(rows).first(kRow));
    for (std::size_t row = kRow; row < rows.size(); row += kRow)
    {
        std::vector<bool> bits;
        for (std::size_t i = row + 10; i < row + kRow; ++i)
            for (std::size_t bit = kWidth; bit-- > 0;)
                bits.push_back((rows[i] - rows[i - kRow]) >> bit & 1);
        // Only the low 12 bits of each difference were kept, highest bit first, so a value may
        // change by -2048 to 2047 from one frame to the next. The ten leading words are copied
        // unpacked.
        std::vector<std::int16_t> words(&rows[row], &rows[row + 10]);
        // 107 * 12 = 1284 bits round up to 81 words. With the ten leading words that makes 91, so
        // the first word gives the row's size as 182 bytes instead of the 234 of a whole row. The
        // added words start as zero, which lets the bits be set with OR.
        words.resize(10 + (bits.size() + 15) / 16);
        words[0] = std::int16_t(words.size() * 2);
        for (std::size_t i = 0; i < bits.size(); ++i)
            words[10 + i / 16] = std::int16_t(words[10 + i / 16] | bits[i] << (15 - i % 16));
        add(words);
    }
    return file;
}

TEST_F(PoseEngine, unpacks_frames)
{
    Motion::Clip clip = turningClip();
    clip.frames.resize(5);
    for (std::size_t i = 0; i < clip.frames.size(); ++i)
        clip.frames[i].heading = 0.002f * float(i * i);
    const std::vector<std::byte> whole = Motion::encodeClip(clip);
    const auto a = POSE_readClip(whole), b = POSE_readClip(packed(whole));
    ASSERT_TRUE(a && b);
    // The first word is skipped because it holds the size of the row, which differs between the
    // two files.
    for (int i = 0; i < 5; ++i)
        EXPECT_TRUE(std::equal(a->frame(i) + 1, a->frame(i) + a->stride, b->frame(i) + 1)) << i;
}

TEST_F(PoseEngine, refuses_damaged_clips_and_their_archive)
{
    const std::vector<std::byte> good = Motion::encodeClip(turningClip());
    const auto loads = [&](std::vector<std::byte> clip)
    {
        // An intact clip stands before the damaged one, so a loader that kept what it had read so
        // far would leave GOOD behind.
        const std::vector<ArchiveSource> members = {{"GOOD", good}, {"TURN", std::move(clip)}};
        return POSE_loadAnimationNames(engine, BIG_build(members), "test.viv");
    };
    std::vector<std::byte> bad = good;
    // One missing byte at the end is enough for a refusal.
    bad.resize(good.size() - 1);
    EXPECT_FALSE(loads(bad));
    for (const std::size_t at : {3, 7, 15, 17, 29, 35, 48}) // places, counts, masks, a frame's size
    {
        bad = good;
        // Flips bits 0, 2 and 7 of one byte, starting from a good copy each time, so each place
        // must be caught by itself.
        bad[at] ^= std::byte(0x85);
        EXPECT_FALSE(loads(bad)) << at;
    }
    EXPECT_FALSE(POSE_findAnimation(engine, "GOOD")); // nothing half loaded
    // The same names load once the data is whole, so the refusals left nothing in the way.
    EXPECT_TRUE(loads(good));
}
