#include "match/core/actors.h"
#include "hot_path.h"

using namespace Animation;

// Twenty actors run from corner to corner at different speeds, with sharp turns; five stand and idle.
static void steerActors(int frame)
{
    for (int i = 0; i < 20; i++)
        if ((frame + 7 * i) % 120 == 0 || frame == 0)
        {
            VORNActor& actor = match().actors->all[i];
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
    for (auto _ : state)
    {
        steerActors(frame++);
        BESIM_advanceActors(1);
    }
    ACTOR_deleteAll();
}

HOT_PATH("actors: a runner's step and his 26 matrices", at_most(2, "us"))
{
    ACTOR_createAll();
    VORNActor& actor = match().actors->all[0];
    actor.setMoveTarget({0, 0, 1e9f}, false);
    actor.setSpeed(6);
    for (auto _ : state)
    {
        actor.advance(1);
        benchmark::DoNotOptimize(actor.getPoseMatrices());
    }
    ACTOR_deleteAll();
}
