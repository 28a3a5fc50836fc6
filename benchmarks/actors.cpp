/*
 * Measures three costs of moving players: a step of all actors together, a step of one runner with
 * his matrices, and the search for a dribble touch. The actors are created before each timed loop
 * and deleted after it, so only the work inside the loop counts. The first and the last benchmark
 * also check that they measured what their names promise, and report an error if not.
 */
#include "match/core/actors.h"
#include "allocations.h"
#include "file/config.h"
#include "hot_path.h"
#include "match/ball/ball.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/body/dribble_node.h"

using namespace Animation;

// Twenty actors run from corner to corner at different speeds, with sharp turns; five stand and idle.
static void steerActors(int frame)
{
    // The offset of 7 frames per actor spreads the turns over time. Actor 3 turns at frames 99,
    // 219 and 339, since 99 + 21 = 120. Frame 0 is added so that all twenty have a target from the
    // start.
    for (int i = 0; i < 20; i++)
        if ((frame + 7 * i) % 120 == 0 || frame == 0)
        {
            VORNActor& actor = match().actors->all[i];
            // The heading steps through five values from 0 to 1.6 and then jumps back, which gives
            // the sharp turn: actor 3 gets 1.2 at frame 99, 1.6 at 219 and 0 at 339.
            const Vector3 target = MATCHMATH_fromHeading(float((frame / 120 + i) % 5) * 0.4f, 1500);
            actor.setMoveTarget(target, true);
            actor.setTargetFacing(target);
            actor.setSpeed(2 + float(i % 7));
        }
}

HOT_PATH("actors: one step of all 25", at_most(15, "us"))
{
    ACTOR_createAll();
    match().state.playState = PlayState::open;
    int frame = 0;
    std::size_t allocations = 0;
    for (auto _ : state)
    {
        const std::size_t before = countAllocations();
        steerActors(frame++);
        BESIM_advanceActors(1);
        allocations += countAllocations() - before;
    }
    if (allocations)
        state.SkipWithError("a step allocates");
    ACTOR_deleteAll();
}

HOT_PATH("actors: a runner's step and his 26 matrices", at_most(2, "us"))
{
    ACTOR_createAll();
    VORNActor& actor = match().actors->all[0];
    // The target is too far away to be reached, so the runner keeps running however many passes
    // are made.
    actor.setMoveTarget({0, 0, 1e9f}, false);
    actor.setSpeed(6);
    for (auto _ : state)
    {
        actor.advance(1);
        benchmark::DoNotOptimize(actor.getPoseMatrices().data());
    }
    ACTOR_deleteAll();
}

// The ball runs away from the player, so the search goes through all of its frames.
HOT_PATH("actors: a dribble plan of 100 frames", at_most(5, "us"))
{
    CONFIG_load({});
    FIELD_setDimensions(4300, 6400);
    BALL_init();
    ACTOR_createAll();
    BALL_reset({0, 0, 100}, KeepHolder::no);
    BALL_kickToTarget({0, 0, 1500}, 100, nullptr, 0);
    auto node = ANIM_allocNode<DribbleNode>(match().players[0], DribbleCallbacks(), 4.0f, 5.5f, 0.0f);
    for (auto _ : state)
    {
        node->planTouch();
        benchmark::DoNotOptimize(node->getTouchPoint());
    }
    if (node->getFramesLeft() != 100)
        state.SkipWithError("the search ends early");
    // Drops this reference to the node before the actors are deleted.
    node = nullptr;
    ACTOR_deleteAll();
}
