#include "render/frame/statistics.h"

#include "platform/clock.h"
#include "qvgl/display/device_state.h"
#include "render/frame/overlays.h"
#include "render/frame/renderer.h"

namespace
{

constexpr const char* kCounterNames[kRenderCounters] = {
    "aFPS",   "FPS", "FPS60", "aVERT", "VERT", "VERT60", "aPOLY", "POLY",  "POLY60", "aPRIM", "PRIM",
    "PRIM60", "aVS", "VS",    "VS60",  "aPS",  "PS",     "PS60",  "aSTRM", "STRM",   "STRM60"};

// The counters of one quantity, in the order of their names.
struct SampledQuantity
{
    static constexpr int kCounters = 3, kBlock = 60;

    std::uint64_t count = 0;
    double sum = 0, blockSum = 0;
    float last = 0, blockAverage = 0;

    void add(float sample)
    {
        last = sample;
        sum += sample;
        blockSum += sample;
        if (++count % kBlock == 0)
            blockAverage = float(std::exchange(blockSum, 0) / kBlock);
    }
    std::array<float, kCounters> readings() const
    {
        return {count ? float(sum / double(count)) : 0, last, blockAverage};
    }
};

std::array<SampledQuantity, kRenderCounters / SampledQuantity::kCounters> s_quantities;
std::optional<std::uint64_t> s_lastSampleTime; // nanoseconds
RenderStatsMode s_statsMode = RenderStatsMode::frameRateAndPolygons;

bool isCounterShown(std::string_view name)
{
    return s_statsMode == RenderStatsMode::all || name.starts_with("FPS") ||
           (s_statsMode == RenderStatsMode::frameRateAndPolygons && name.starts_with("POLY"));
}

} // namespace

void RENDERSTATS_reset()
{
    s_quantities = {};
    s_lastSampleTime.reset();
}

void RENDERSTATS_update()
{
    const std::uint64_t now = PLATFORM_nanoseconds();
    auto quantity = s_quantities.begin();
    if (const std::optional<std::uint64_t> before = std::exchange(s_lastSampleTime, now);
        before && now > *before)
        quantity->add(1e9f / float(now - *before));
    for (const std::uint32_t count : {QVGL::GetStatVertices(), QVGL::GetStatPolygons(),
                                      QVGL::GetStatDrawCalls(), QVGL::GetStatVertexShaderChanges(),
                                      QVGL::GetStatPixelShaderChanges(), QVGL::GetStatStreamChanges()})
        (++quantity)->add(float(count));
}

void RENDERSTATS_draw()
{
    constexpr int kLineHeight = 20;
    int y = kFigureColumnTop;
    for (int counter = 0; counter < kRenderCounters; ++counter)
        if (isCounterShown(kCounterNames[counter]))
            SGR_printAt(SGR_getScreenWidth() - kFigureColumnWidth, y += kLineHeight, "%s %.2f",
                        kCounterNames[counter], double(RENDERSTATS_getValue(counter)));
}

void RENDERSTATS_setMode(RenderStatsMode mode)
{
    s_statsMode = mode;
}

RenderStatsMode RENDERSTATS_getMode()
{
    return s_statsMode;
}

std::string_view RENDERSTATS_getName(int counter)
{
    return kCounterNames[counter];
}

float RENDERSTATS_getValue(int counter)
{
    const auto [quantity, reading] = std::div(counter, SampledQuantity::kCounters);
    return s_quantities[quantity].readings()[reading];
}
