/*
 * Plays the built game content instead of made-up clips: the fixture reads the two archives,
 * enters match animation with them and takes it down after each test. One test steps through each
 * sequence of the global bank and looks for jumps and broken poses, one runs three groups in
 * sixteen directions, and one checks that missing or cut archives are refused. The speeds tested
 * are units a frame.
 */
#include "anim/match_animation.h"
#include "anim/pose/pose_list.h"
#include "file/files.h"

#include <gtest/gtest.h>

using namespace Animation;

namespace
{

// The game's own moves, as the build made them.
class MatchAnimation : public testing::Test
{
protected:
    // A file that cannot be read becomes an empty string, so the test fails at its ASSERT on
    // `enter` and not here.
    static std::string read(const char* name) { return FILE_readtext(name).value_or(""); }
    static bool enter(const std::string& skeletons, const std::string& clips)
    {
        return ANIM_initMatchAnimation(std::as_bytes(std::span(skeletons)), std::as_bytes(std::span(clips)));
    }
    ~MatchAnimation() override
    {
        // Shutting down the match does not take the skeleton along, so it is released separately
        // to give the next test a fresh start.
        ANIM_shutdownMatchAnimation();
        ANIM_releaseMatchSkeleton();
    }

    const std::string skeletons = read("data/cmn/be/qvglanim.big"), clips = read("data/cmn/be/moai.viv");
};

bool isWhole(const Pose& pose)
{
    return std::all_of(pose.begin(), pose.end(),
                       [](const QVGLAnim::BonePose& bone)
                       {
                           const Quaternion q = bone.rotation;
                           // This is the squared length, so a tolerance of 0.05 allows the
                           // quaternion to be about 2.5 percent off. NaN fails both comparisons,
                           // which makes a broken pose count as not whole.
                           const float length = q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w;
                           return std::fabs(length - 1) < 0.05f && VEC3_length(bone.translation) < 200;
                       });
}

} // namespace

TEST_F(MatchAnimation, plays_every_move_without_a_jump)
{
    ASSERT_TRUE(enter(skeletons, clips));
    AnimHandleCache handles(ANIM_getPoseEngine());
    for (const auto& item : ANIM_getGlobalBank().items())
    {
        // Null for groups, lists and other items that are not sequences.
        const Sequence* const move = ANIM_getGlobalBank().getSequence(item->id);
        if (!move)
            continue;
        for (const bool mirror : {false, true})
            for (float time = 0; time < move->length() - 1; ++time)
            {
                const PlaneHeading way = move->getDisplacement(time, time + 1, time, mirror);
                ASSERT_LT(way.distance, 12) << move->name << " " << time; // units a frame: nobody is faster
                // 0.1 of a turn is 36 degrees within one frame.
                ASSERT_LT(std::fabs(move->getTurn(mirror, time, time + 1)), 0.1f)
                    << move->name << " " << time;
                PoseList list;
                move->evaluatePose(0, mirror, time, list, handles, true);
                Pose pose = ANIM_getPoseEngine().defaultPose;
                POSELIST_evaluate(list, true, pose, 0);
                ASSERT_TRUE(isWhole(pose)) << move->name << " " << time;
            }
    }
}

TEST_F(MatchAnimation, runs_to_all_sides)
{
    ASSERT_TRUE(enter(skeletons, clips));
    AnimHandleCache handles(ANIM_getPoseEngine());
    for (const char* name : {"PHASE_MOVEGROUP", "PLAYER_WALK_MG", "PLAYER_MARKING_MG"})
    {
        const auto* const group = dynamic_cast<const MoveGroup*>(MOVEGROUP_find(name));
        ASSERT_TRUE(group) << name;
        // A step of 1/16 is exact in binary, so the sum does not drift. 0.5 is left out because it
        // is the same direction as -0.5.
        for (float relative = -0.5f; relative < 0.5f; relative += 0.0625f)
        {
            const float top = MOVEGROUP_getTopSpeed(*group, relative);
            EXPECT_EQ(MOVEGROUP_getLowSpeed(*group, relative), 0) << name << " " << relative;
            for (const float speed : {0.0f, top / 2, top})
            {
                PoseList list;
                MOVEGROUP_evaluatePose(*group, {0.2f, speed, 0.3f, relative}, list, handles, false);
                Pose pose = ANIM_getPoseEngine().defaultPose;
                POSELIST_evaluate(list, false, pose, 0);
                ASSERT_TRUE(isWhole(pose)) << name << " " << relative;
                constexpr int kHead = 5; // the hips turn a little to where he runs
                const Matrix44 head = POSE_boneWorldMatrix(kHead, {}, pose);
                const float facing = MATH_atan2(-head[0][0], -head[0][2]); // a bone's x points back
                // He moves towards 0.2 and looks `relative` away from that. The tolerance of 0.05
                // is 18 degrees.
                EXPECT_NEAR(MATCHMATH_wrapTurn(facing - 0.2f - relative), 0, 0.05f)
                    << name << " " << relative << " at " << speed;
            }
        }
    }
    // Players run on their own: the run must be faster than the speed that they choose, the walk slower.
    EXPECT_GE(MOVEGROUP_getTopSpeed(dynamic_cast<const MoveGroup&>(*MOVEGROUP_find("PHASE_MOVEGROUP")), 0),
              9);
    EXPECT_LT(MOVEGROUP_getTopSpeed(dynamic_cast<const MoveGroup&>(*MOVEGROUP_find("PLAYER_WALK_MG")), 0), 5);
}

TEST_F(MatchAnimation, cannot_be_entered_without_its_files)
{
    ANIM_releaseMatchSkeleton(); // an earlier match may have left it loaded
    EXPECT_FALSE(enter("", clips));
    EXPECT_FALSE(enter(skeletons, ""));
    EXPECT_FALSE(enter(skeletons, clips.substr(0, clips.size() / 2)));
    // Success after three refusals shows that a failed attempt leaves nothing behind that blocks
    // the next one.
    EXPECT_TRUE(enter(skeletons, clips));
}
