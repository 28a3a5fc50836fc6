/*
 * Plays hand-made poses through the animation controllers and checks the translations that come
 * out. One helper sets the rest pose, evaluates a controller at a given time and leaves the pose
 * for further checks. The children move linearly with time, so the expected numbers can be worked
 * out by hand.
 */
#include "qvgl/anim/controllers.h"

#include <gtest/gtest.h>

using namespace QVGLAnim;

namespace
{

// A skeleton of a trunk and two arms.
struct ThreeBones
{
    Skeleton head{{}, 3, {}};
    // The fifth value pairs the arms for mirroring: bone 1 names 2 and bone 2 names 1.
    SkeletonBone bones[3] = {{{1, 1, 1}, -1, {}, {}, 0, {}},
                             {{1, 1, 1}, 0, {}, {0, 1, 1}, 2, {}},
                             {{1, 1, 1}, 0, {}, {0, 1, -1}, 1, {}}};
};

// Bone 1 moves along x with time.
class Moving : public Controller
{
public:
    explicit Moving(float theSpeed) : speed(theSpeed) {}
    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask*) override
    {
        pose[1].translation.x = time * speed;
        pose[0].translation = {time, 0, 0};
        return true;
    }
    float speed;
};

} // namespace

TEST(Controllers, change_when_and_what_their_children_play)
{
    const ThreeBones skeleton;
    Moving slow(1), fast(10);
    std::array<BonePose, 3> pose;
    const auto at = [&](Controller& controller, float time)
    {
        // Moving writes only part of the pose, so without this the rest would come from an earlier
        // call.
        skeleton.head.SetRestPose(pose);
        controller.EvaluateMasked(time, pose, nullptr);
        return pose[1].translation.x;
    };

    LoopController loop;
    loop.end = loop.period = 10;
    loop.child = &slow;
    EXPECT_FLOAT_EQ(at(loop, 12.5f), 2.5f);
    EXPECT_FLOAT_EQ(at(loop, -2.5f), 7.5f);
    EXPECT_FLOAT_EQ(at(loop, 660), 0); // the 65th time

    SwitchController change;
    change.first = &slow;
    change.second = &fast;
    change.secondOffset = 2;
    change.start = 3;
    change.end = 5;
    EXPECT_FLOAT_EQ(at(change, 3), 3);
    EXPECT_FLOAT_EQ(at(change, 4), 4);
    change.between = SwitchController::Between::both;
    // Now the second child's value stands inside the range: (4 - 2) * 10 = 20, not a mix with the
    // first's 4.
    EXPECT_FLOAT_EQ(at(change, 4), 20);
    EXPECT_FLOAT_EQ(at(change, 5), 30);

    // The second child's root goes on from 100.
    CrossfadeController fade;
    fade.skeleton = &skeleton.head;
    fade.from = &slow;
    fade.to = &fast;
    fade.toOffset = 10;
    fade.start = 10;
    fade.duration = 4;
    fade.root = 0;
    fade.alignment.SetTranslation(100, 0, 0);
    // Half way, at 12, the first root is at 12 and the second, at its own time 2, is at 100 + 2;
    // the mean is 57.
    for (const auto& [time, root] : {std::pair(10.f, 10.f), {12.f, (12 + 102) / 2.f}, {14.f, 104.f}})
    {
        at(fade, time);
        EXPECT_FLOAT_EQ(pose[0].translation.x, root) << time;
    }

    MirrorController mirror;
    mirror.skeleton = &skeleton.head;
    mirror.child = &slow;
    at(mirror, 3);
    // Bone 1 was at (3, 1, 1). Its place goes to bone 2 with z negated, and bone 2's rest place
    // goes to bone 1 likewise. The root has its x negated.
    EXPECT_EQ(pose[2].translation, (Vector3{3, 1, -1}));
    EXPECT_EQ(pose[1].translation, (Vector3{0, 1, 1}));
    EXPECT_EQ(pose[0].translation, (Vector3{-3, 0, 0}));
}

TEST(Skeleton, mirrors_in_place_and_back)
{
    const ThreeBones skeleton;
    std::array<BonePose, 3> pose, copy;
    for (int i = 0; i < 3; ++i)
        pose[i] = {{1, 1, 1}, 1, QUAT_rotation({0.6f, 0, 0.8f}, 0.1f * float(i + 1)), {float(i), 2, 3}, 1};
    copy = pose;
    std::array<BonePose, 3> seen;
    for (const bool keepFacing : {true, false})
    {
        skeleton.head.MirrorPose(pose, seen, keepFacing);
        // Bones 1 and 2 trade places, so writing one before reading the other would lose it; seen
        // comes from a separate buffer and shows that.
        skeleton.head.MirrorPose(copy, copy, keepFacing);
        for (std::size_t i = 0; i < 3; ++i)
        {
            EXPECT_EQ(copy[i].rotation, seen[i].rotation);
            EXPECT_EQ(copy[i].translation, seen[i].translation);
        }
        skeleton.head.MirrorPose(copy, copy, keepFacing);
        EXPECT_EQ(copy[1].rotation, pose[1].rotation);
        EXPECT_EQ(copy[0].translation, pose[0].translation);
    }
}
