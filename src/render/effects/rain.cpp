// The render module RMRAIN. The drops move with the match's clock, so they hang still in a pause, and rise in
// a replay that runs backwards.

#include "render/effects/rain.h"

#include "render/format/binding_table.h"
#include "render/frame/configuration.h"
#include "render/frame/projection.h"
#include "render/frame/renderer.h"
#include "render/match/frame_capture.h"
#include "render/match/kits.h"
#include "render/scene/draw_arrays.h"
#include "render/scene/match_setup.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

constexpr std::size_t kMostDrops = 10000, kNewDrops = 50; // in all, and in one picture

// In the memory region, for the draw array.
struct RainVertices
{
    std::array<RainDrop, kMostDrops> drops;
    std::array<std::array<std::uint32_t, 2>, kMostDrops> colours; // for both ends of a drop
};

struct Rain
{
    RainVertices* vertices = nullptr; // null in dry weather
    SGRDA::DrawArray* array = nullptr;
    std::size_t wanted = 0, drawn = 0; // drops
    std::optional<double> lastFrame;
    std::array<float, 8> speeds; // cubes a frame, by a drop's number
    std::array<Vector3, 16> directions;
};
Rain s_rain;

float randomShare()
{
    return float(gLooksRandom.next() & 1023) / 1023;
}

// A drop is one pixel wide in a picture of any size, so it has to be stronger in a larger one.
std::uint32_t strengthen(std::uint32_t colour)
{
    constexpr int kUsualHeight = 480;
    const std::uint32_t alpha =
        (colour >> 24) * std::uint32_t(std::max(SGR_getScreenHeight(), kUsualHeight)) / kUsualHeight;
    return std::min(alpha, 255u) << 24 | (colour & 0xFFFFFF);
}

void scatterDrops()
{
    constexpr float kLeastSpeed = 0.1f, kMostSpeed = 0.108f, kLeastLength = 0.03f, kMostLength = 0.031f,
                    kLeastSlant = 0.1f, kMostSlant = 0.13f;
    constexpr std::uint32_t kHeadColour = 0x30606080, kTailColour = 0x08606080;
    const std::array<std::uint32_t, 2> colours = {strengthen(kHeadColour), strengthen(kTailColour)};
    for (float& speed : s_rain.speeds)
        speed = std::lerp(kLeastSpeed, kMostSpeed, randomShare());
    for (Vector3& direction : s_rain.directions)
        direction = VEC3_normalize({std::lerp(kLeastSlant, kMostSlant, randomShare()), -1,
                                    std::lerp(kLeastSlant, kMostSlant, randomShare())});
    for (std::size_t i = 0; i < kMostDrops; ++i)
    {
        const Vector3 head = {randomShare(), randomShare(), randomShare()};
        const Vector3 tail = head - s_rain.directions[i % s_rain.directions.size()] *
                                        std::lerp(kLeastLength, kMostLength, randomShare());
        s_rain.vertices->drops[i] = {{head.x, head.y, head.z, 1}, {tail.x, tail.y, tail.z, 1}};
        s_rain.vertices->colours[i] = colours;
    }
}

bool createDrawArray()
{
    s_rain.array = SGRDA_createGouraud({&s_rain.vertices->drops[0].head, 2 * kMostDrops},
                                       {s_rain.vertices->colours[0].data(), 2 * kMostDrops});
    if (!s_rain.array)
        return false;
    SGRDA_setPrimType(*s_rain.array, PrimitiveKind::lines);
    SGRDA_setDepthWrite(*s_rain.array, false);
    SGRDA_setAlphaTest(*s_rain.array, false);
    SGRDA_getState(*s_rain.array).SetAlphaBlend(GpuBlend::sourceAlpha, GpuBlend::one, GpuBlendOperation::add);

    // The lower half of the cube lies below the pitch.
    constexpr float kWide = 1.1f, kHigh = 0.55f, kLong = 1.12f;
    const float width = 2 * gMatchSetup.pitch.geometry[0], length = 2 * gMatchSetup.pitch.geometry[1];
    Matrix44 place;
    place.SetTranslation(-0.5f, -0.5f, -0.5f);
    place.Scale(kWide * width, kHigh * width, kLong * length, 1);
    SGRDA_setMatrix(*s_rain.array, place);
    return true;
}

void followQuality()
{
    const int count =
        VAR_getint("RMCONFIG_DATA/RMRAIN_ENABLED") ? VAR_getint("RMCONFIG_DATA/RMRAIN_NUM_DROPS") : 0;
    s_rain.wanted = s_rain.array ? std::min(std::size_t(std::max(count, 0)), kMostDrops) : 0;
}

void RMRAIN_purge(SGR::ModelSet&, void*)
{
    MEM_delete(s_rain.vertices);
    s_rain = {};
}

void RMRAIN_init(SGR::ModelSet& set, void* argument)
{
    RMRAIN_purge(set, argument);
    RMCONFIG_addListener(followQuality);
    if (!gMatchSetup.isRaining)
        return;
    s_rain.vertices = MEM_new<RainVertices>("SGSM::RMRain", 0);
    if (!s_rain.vertices)
        return PRINT_message("RMRAIN_init - there is no memory for the rain\n");
    scatterDrops();
    if (createDrawArray())
        followQuality();
}

void RMRAIN_render(SGR::ModelSet&, void*)
{
    if (!s_rain.array)
        return;
    RMRAIN_update(RM_getShownFrame());
    SGR_setScreenSpace(false);
    SGRDA_setPrimCount(*s_rain.array, s_rain.drawn);
}

const SceneModule kRainModule({{"RMRAIN_init", RMRAIN_init},
                               {"RMRAIN_render", RMRAIN_render},
                               {"RMRAIN_purge", RMRAIN_purge}});

} // namespace

std::span<const RainDrop> RMRAIN_getDrops()
{
    return {s_rain.vertices ? s_rain.vertices->drops.data() : nullptr, s_rain.drawn};
}

int RMRAIN_countPicturesUntilAllFall()
{
    return VAR_getint("RMCONFIG_DATA/RMRAIN_NUM_DROPS") / int(kNewDrops) + 1;
}

void RMRAIN_update(double frame)
{
    constexpr double kFarthestBack = 16; // frames; a longer way back is a jump, not a rewind
    using Whole = std::int32_t __attribute__((vector_size(16)));
    double elapsed = frame - std::exchange(s_rain.lastFrame, frame).value_or(frame);
    if (elapsed < -kFarthestBack)
        elapsed = 0;
    const std::size_t drawn = std::min(s_rain.wanted, s_rain.drawn + kNewDrops);
    if (elapsed == 0 && drawn == s_rain.drawn)
        return;

    std::array<Float4, 16> steps;
    for (std::size_t i = 0; i < steps.size(); ++i)
    {
        const Vector3 way = s_rain.directions[i] * (s_rain.speeds[i % s_rain.speeds.size()] * float(elapsed));
        steps[i] = Float4{way.x, way.y, way.z, 0};
    }
    SGRDA_beginBind(*s_rain.array);
    s_rain.drawn = drawn;
    for (std::size_t i = 0; i < drawn; ++i)
    {
        // A drop that leaves the cube comes in again at the opposite side. The sum is positive, so that the
        // conversion rounds down.
        constexpr Float4 kCubes = {1024, 1024, 1024, 0}, kBack = {1, 1, 1, 0};
        auto& [head, tail] = s_rain.vertices->drops[i];
        const Float4 moved = std::bit_cast<Float4>(head) + steps[i % steps.size()];
        const Float4 left =
            __builtin_convertvector(__builtin_convertvector(moved + kCubes, Whole), Float4) - kCubes;
        const Float4 back = left * kBack;
        head = std::bit_cast<Vector4>(moved - back);
        tail = std::bit_cast<Vector4>(std::bit_cast<Float4>(tail) + steps[i % steps.size()] - back);
    }
    SGRDA_endBind(*s_rain.array);
}
