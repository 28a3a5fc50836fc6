#include "anim/actor/player_actor.h"
#include "anim/match_animation.h"
#include "anim/scene/ball_prop.h"

#include <gtest/gtest.h>

using namespace Animation;

static constexpr PropDragConstants kGrass{
    .dragXZ = 0.005f, .dragY = 0.01f, .gravity = -0.14f, .friction = 0.02f};

TEST(SceneTrack, interpolatesItsKeysAndPlacesItsPoints)
{
    SceneKeys scene;
    scene.keys = {{20, 0, 0, 1, 30, 50, 0, 0}, {10, 0, 0, 0, 5, 10, 0, 2}};
    SceneTrack track(&scene);
    for (const auto& [time, value] : {std::pair{0.0f, 5.0f}, {15, 22.5f}, {20, 30}, {21, 50}, {15, 22.5f}})
        EXPECT_FLOAT_EQ(track.evaluate(0, time), value) << time;
    EXPECT_FALSE(track.advance(19));
    EXPECT_TRUE(track.advance(1));
    EXPECT_FALSE(track.advance(1));

    SceneTrack staged(&scene, {.origin = {1, 2, 3}, .rotation = 0.25f, .mirror = true});
    const float expected[] = {1001, 502, 53, 1, 2, 3, 0.7853982f, 0};
    for (int channel = 0; channel < SceneTrack::kChannels; channel++)
        EXPECT_FLOAT_EQ(staged.evaluate(channel, 30), expected[channel]) << channel;

    for (std::uint16_t frame = 100; frame < 130; frame++)
        scene.keys.push_back({frame, 0, 7, 0, float(frame), float(frame), 0, 0});
    EXPECT_EQ(SceneTrack(&scene).evaluate(7, 200), 119) << "keys beyond the twentieth are left out";
}

TEST(PropPath, solvedKicksArriveAndTheBallComesToRest)
{
    PropPath path{.constants = kGrass};
    for (const Vector3 target : {Vector3{300, 0, -100}, Vector3{-200, 80, 500}})
    {
        ANIM_computePropPath(path, {10, 0, 20}, {});
        ASSERT_TRUE(target.y > 0 ? ANIM_solveAirKick(path, target, 60)
                                 : ANIM_solveGroundPass(path, target, 60));
        ANIM_advancePropPath(path, 60);
        EXPECT_LT(VEC3_distance(ANIM_samplePropPathPosition(path), target), 0.01f);
        for (int step = 0; step < 950; step++)
            ANIM_advancePropPath(path, 1);
        EXPECT_LT(ANIM_samplePropPathSpeed(path), 0.01f) << "the end of the path does not kick it again";
        EXPECT_EQ(ANIM_samplePropPathPosition(path).y, 0);
    }
    EXPECT_FALSE(ANIM_solveAirKick(path, {}, 0));
}

TEST(PropPath, aDeflectionDependsOnTheVelocityNotOnThePlace)
{
    PropPath path{.constants = kGrass};
    const PropContact wall{.normal = {0, 0, -1}, .restitution = 0.5f, .grip = 1};
    ANIM_computePropPath(path, {900, 50, 2000}, {1, 0, 10});
    for (int contact = 0; contact < 2; contact++) // the second finds the ball moving away
    {
        ANIM_propSpinResponse(path, wall);
        EXPECT_EQ(path.entries[0].velocity, (Vector3{1, 0, -5}));
    }
}

TEST(BallProp, followsAMirroredScript)
{
    ASSERT_TRUE(ANIM_initMatchAnimation());
    {
        ActorWorld world;
        const VORNActor actor(world);
        const Sequence& throwIn = *ANIM_findSequence("KI_THROW_IN");
        BankItem2 script;
        script.bank = throwIn.bank;
        script.heldSequence = std::uint16_t(throwIn.id);
        script.keys = {{.keyFrame = 0, .endFrame = 0, .distance = 100, .angle = 0.25f}};
        script.events = {{.kind = EventKind::ballCarried, .frame = 2},
                         {.kind = EventKind::ballInHand, .frame = 5}};
        script.events[0].lastFrame = 5;
        script.events[1].hold = {.lastFrame = 8, .z = 2048};

        BallProp ball;
        ball.begin(script, {.keys = {.origin = {0, 0, 7}, .mirror = true}, .heldBase = {500, 0, 0}}, kGrass);
        auto centreAt = [&, time = 0](int frame) mutable
        {
            for (; time < frame; time++)
                ball.update(1, actor);
            return ball.position() + Vector3{0, kPropBallRadius, 0};
        };
        EXPECT_EQ(centreAt(1), (Vector3{-100, kPropBallRadius, 7}));
        EXPECT_LT(VEC3_distance(centreAt(4), Vector3{500, 0, 0} + throwIn.getSecondPointPosition(4, true)),
                  0.01f);
        const Vector3 hand = actor.getBoneWorldPosition(kRightHandBone, {0, 0, -2}).position;
        EXPECT_LT(VEC3_distance(centreAt(8), hand), 0.01f);
        EXPECT_LT(centreAt(20).y, hand.y - 5) << "released, it falls";
    }
    ANIM_shutdownMatchAnimation();
}
