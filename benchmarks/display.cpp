/*
 * Measures what the display layer itself costs, on an adapter that draws nothing: setting states
 * to the values they already have, and a frame with only a clear in it.
 */
#include "fake_screen.h"
#include "hot_path.h"
#include "qvgl/display/device_state.h"

namespace
{

HOT_PATH("display: 10,000 states that are set already", at_most(100, "us"))
{
    FakeScreen screen;
    Gpu& device = *QVGL::GetDevice();
    // Taken once the screen is open. The values set below must already be in force by then, as a
    // single change fails the benchmark.
    const std::uint64_t changes = device.counts().changes;
    // 2,000 rounds of five calls make the 10,000 of the name.
    for (auto _ : state)
        for (std::uint32_t i = 0; i < 2000; ++i)
        {
            device.set(GpuState::depthCompare, GpuCompare::lessOrEqual);
            device.set(GpuState::cull, GpuCull::anticlockwise);
            device.setStage(int(i % 8), GpuStageState::addressU, GpuAddress::wrap);
            QVGL::SetTextureFactorCached(~0u);
            QVGL::SetStreamSourceCached(0, nullptr);
        }
    if (device.counts().changes != changes)
        state.SkipWithError("something was set");
}

HOT_PATH("display: empty frame", at_most(200, "us"))
{
    FakeScreen screen;
    for (auto _ : state)
    {
        screen.display->PumpMessages();
        screen.port->Begin();
        screen.port->Clear(QVGL::kClearColour | QVGL::kClearDepth);
        screen.port->End();
        screen.display->Flip();
    }
}

} // namespace
