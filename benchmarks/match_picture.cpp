// The match's picture on a device that draws nothing: what the game itself spends.

#include "allocations.h"
#include "hot_path.h"
#include "lab/view/reference_shots.h"
#include "match/control/cues.h"
#include "match/control/handover.h"
#include "match/core/match.h"
#include "platform/gpu/fake.h"
#include "pres/replay/replay_store.h"
#include "render/effects/rain.h"
#include "render/format/binding_table.h"
#include "render/frame/renderer.h"
#include "render/scene/model_set.h"
#include "system/print.h"

namespace
{

struct QuietMatchRenderer
{
    QuietMatchRenderer()
    {
        PRINT_enablechannel(PrintChannel::general, false);
        if (!Lab::startMatchRenderer({}, std::make_unique<FakeGpuSystem>()))
            std::abort();
    }
    ~QuietMatchRenderer()
    {
        SGR_shutdown();
        PRINT_enablechannel(PrintChannel::general, true);
    }
};

std::unique_ptr<Lab::ShownMatch> runningMatch()
{
    auto shown = Lab::ShownMatch::enter({});
    shown->step(900);
    return shown;
}

} // namespace

HOT_PATH("match picture: a whole frame, without allocations", at_most(2, "ms"))
{
    const QuietMatchRenderer renderer;
    const auto shown = runningMatch();
    const Lab::FixedView wholePitch = {{6000, 3500, 0}, {}, 60, true};
    for (int warmUp = 0; warmUp < 3; ++warmUp)
        shown->draw(wholePitch, 0.5f);
    const std::size_t before = countAllocations();
    shown->draw(wholePitch, 0.5f);
    if (countAllocations() != before)
        state.SkipWithError("a frame allocates");
    const auto broadcast = Lab::findReferenceShot("broadcast")->view();
    for (auto _ : state)
        shown->draw(broadcast, 0.5f);
}

HOT_PATH("match picture: a whole frame in night rain, without allocations", at_most(2, "ms"))
{
    const QuietMatchRenderer renderer;
    const auto shown = Lab::ShownMatch::enter(Lab::settingsForLight(LightCode::nightRain));
    const auto broadcast = Lab::findReferenceShot("broadcast")->view();
    for (int warmUp = 0; warmUp < 51; ++warmUp)
    {
        shown->step();
        shown->draw(broadcast, 0.5f);
    }
    const std::size_t before = countAllocations();
    shown->draw(broadcast, 0.5f);
    if (countAllocations() != before)
        state.SkipWithError("a frame allocates");
    for (auto _ : state)
        shown->draw(broadcast, 0.5f);
}

HOT_PATH("rain: 1,000 drops", at_most(5, "us"))
{
    const QuietMatchRenderer renderer;
    const auto shown = Lab::ShownMatch::enter(
        Lab::settingsForLight(LightCode::nightRain, {"RMCONFIG_DATA/RMRAIN_NUM_DROPS=1000"}));
    double frame = 0;
    while (RMRAIN_getDrops().size() < 1000)
        RMRAIN_update(++frame);
    for (auto _ : state)
        RMRAIN_update(++frame);
}

HOT_PATH("HUD: all of open play with two people, without allocations", at_most(30, "us"))
{
    const QuietMatchRenderer renderer;
    const auto shown = runningMatch();
    CONTROL_assignController(0, 0);
    CONTROL_assignController(1, 1);
    shown->step(60);
    for (const int team : {0, 1})
        match().cues[team] = {
            .flash = 1, .gauge = 0.5f, .mode = CueMode::passGauge, .human = true, .end = team};
    shown->draw();
    SGR::ModelSet unused;
    const ModuleFunction drawHud = SCENEBIND_lookup("RMINDICATOR_render")->function;
    const auto drawFrame = [&]
    {
        SGR_beginFrame(FrameClear::yes);
        drawHud(unused, nullptr);
        SGR_endFrame();
    };
    drawFrame();
    const std::size_t before = countAllocations();
    drawFrame();
    if (countAllocations() != before)
        state.SkipWithError("the HUD allocates");
    for (auto _ : state)
        drawFrame();
}

HOT_PATH("match picture: capture a step", at_most(10, "us"))
{
    const QuietMatchRenderer renderer;
    const auto shown = runningMatch();
    for (auto _ : state)
        REPLAY_recordStep();
}

HOT_PATH("match picture: enter and leave a match", at_most(1500, "ms"))
{
    const QuietMatchRenderer renderer;
    for (auto _ : state)
        Lab::ShownMatch::enter({});
}
