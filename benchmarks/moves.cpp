#include "anim/match_animation.h"
#include "anim/pose/pose_list.h"
#include "hot_path.h"

using namespace Animation;

template<class Item>
static const Item& find(const char* name)
{
    const BankItem* const item = ANIM_initMatchAnimation() ? MOVEGROUP_find(name) : nullptr;
    return item ? dynamic_cast<const Item&>(*item) : throw std::runtime_error(name);
}

HOT_PATH("moves: load skeleton, clips and moves", at_most(30, "ms"))
{
    for (auto _ : state)
    {
        ANIM_shutdownMatchAnimation();
        ANIM_releaseMatchSkeleton();
        if (!ANIM_initMatchAnimation())
            state.SkipWithError("damaged");
    }
}

HOT_PATH("moves: a runner's pose, out of four loops", at_most(6, "us"))
{
    const auto& run = find<MoveGroup>("PHASE_MOVEGROUP");
    AnimHandleCache handles(ANIM_getPoseEngine());
    Pose pose = ANIM_getPoseEngine().defaultPose;
    float phase = 0;
    for (auto _ : state)
    {
        phase = ANIM_wrapPhase(phase + 0.027f);
        PoseList list;
        MOVEGROUP_evaluatePose(run, {0.1f, 5, phase, 0.05f}, list, handles, false);
        POSELIST_evaluate(list, false, pose, 0);
        benchmark::DoNotOptimize(pose);
    }
}

HOT_PATH("moves: a frame's way and turn", at_most(500, "ns"))
{
    const auto& kick = find<Sequence>("KICKOFF_01");
    float time = 0;
    for (auto _ : state)
    {
        benchmark::DoNotOptimize(kick.getDisplacement(time, time + 1, time, true));
        benchmark::DoNotOptimize(kick.getTurn(true, time, time + 1));
        time = time < 30 ? time + 1 : 0;
    }
}

HOT_PATH("moves: the trap for a ball's height", at_most(200, "ns"))
{
    const auto& traps = find<ItemList>("S_TRAP_CP");
    float height = 0;
    for (auto _ : state)
    {
        height = height < 100 ? height + 1 : 0;
        benchmark::DoNotOptimize(ANIM_chooseClipSet(traps, height, 0.1f).set->bracketSpeed(height));
    }
}
