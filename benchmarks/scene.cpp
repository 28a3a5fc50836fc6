/*
 * Times the renderer's work on the CPU, with a fake GPU behind it: a crowded scene, the composing
 * of a texture page, a whole frame, many model draws and the lighting. A fixture starts the
 * renderer quietly and shuts it down when the benchmark ends. The scene and the texture file are
 * made in memory by the same code that builds such assets. The whole frame must also get by
 * without allocating.
 */
#include "render/scene/scene.h"
#include "allocations.h"
#include "forge/shape/shape.h"
#include "forge/stage/stage.h"
#include "hot_path.h"
#include "lab/render/showcase.h"
#include "platform/gpu/fake.h"
#include "render/frame/projection.h"
#include "render/frame/statistics.h"
#include "system/memory.h"
#include "system/print.h"

namespace
{

struct QuietFakeRenderer
{
    QuietFakeRenderer()
    {
        PRINT_enablechannel(PrintChannel::general, false);
        WINDOW_useNoScreen();
        SGR_setDisplayMode({.colourBits = 32, .windowed = true});
        // The order counts: the adapter is found, then the renderer is started, then its methods
        // are loaded. The first failure skips the rest and aborts.
        if (!SGR_detectAdapter(std::make_unique<FakeGpuSystem>()) || !SGR_init("bench") ||
            !SGR_loadRenderMethods())
            std::abort();
    }
    ~QuietFakeRenderer()
    {
        SGR_shutdown();
        PRINT_enablechannel(PrintChannel::general, true);
    }
};

// Objects like the match's people. Their model files do not exist, so everything but the draws is measured.
constexpr std::string_view kCrowdedScene = R"(
    passes first second third fourth fifth sixth
    for COPY in 1..5
        for P in 0..23
            object plr
                visible player[{P}].bOnField
                follows player[{P}].transform
                sphere 0 50 0 70
                for LEVEL in high medium low superLow
                    model fourth none.o
                        detail 0 allplayers.{LEVEL}
                        transform player[{P}].transform
                        for PART in bGlovesEnabled bHandsEnabled bVCollar bHiSocks bLoSocks bAccsHeadband
                            part {PART} player[{P}].{PART}
                        end
                end
                for LIGHT in 0..3
                    model second none.o
                        shown player[{P}].bDrawShadow[{LIGHT}]
                end
        end
    end)";

// Four layers that cover a page of 1024 x 1024.
SGRTEX::TextureFile makeLayerFile()
{
    constexpr int kSide = 1024, kLayers = 4;
    // A quarter of the page, 1024 x 256. The same picture serves all four layers, which are placed
    // at y 0, 256, 512 and 768.
    const Forge::Picture picture = {kSide, kSide / kLayers, std::vector(kSide * kSide / kLayers, 0xFF604020)};
    const LayerDescription page = {SGRTEX_code("page"), PageMode::compose, true, kSide, kSide};
    std::vector<Forge::NamedShape> layers;
    for (int i = 0; i < kLayers; ++i)
        layers.push_back({std::to_string(i), Forge::makeShape(picture, {.format = ShapeCode::r5g6b5,
                                                                        .y = i * picture.height,
                                                                        .layer = page})});
    const std::vector<std::byte> bytes = Forge::writeShapeFile(layers);
    // Memory from MEM_alloc has to go back through MEM_free, so the shared pointer is given that
    // as its deleter. The bytes are copied because the vector dies with this function.
    const std::shared_ptr<std::byte> data(static_cast<std::byte*>(MEM_alloc("bench", bytes.size())),
                                          MEM_free);
    std::ranges::copy(bytes, data.get());
    return {{"layers", data, bytes.size()}};
}

} // namespace

HOT_PATH("scene: refresh, detail choice and slots of 120 sets", at_most(100, "us"))
{
    const QuietFakeRenderer renderer;
    // Each level's second number lies below the first of the next: 1 under 1.2, 0.5 under 0.6,
    // 0.25 under 0.3. Read as ranges, neighbouring levels overlap.
    gMatchSetup.allplayers = {
        .high = {-1, 1}, .medium = {1.2f, 0.5f}, .low = {0.6f, 0.25f}, .superLow = {0.3f, 0}};
    float distance = 0;
    for (ScenePlayer& player : gMatchSetup.player)
    {
        player.bOnField = 1;
        // The players stand 300 apart, the first at -300 and the 24th at -7200, so that they don't
        // all ask for the same detail.
        player.transform.SetTranslation(0, 0, -(distance += 300));
    }
    const std::unique_ptr<SGSM::Scene> scene =
        SGSM_loadScene(Forge::compileStage(kCrowdedScene, "bench"), "bench");
    SGSM_initScene(*scene);
    SGR_beginFrame(FrameClear::no);
    for (auto _ : state)
    {
        SGSM_refresh(*scene);
        SGSM_renderScene(*scene);
    }
}

HOT_PATH("scene: compose a page of 1024 x 1024 with mips", at_most(3, "ms"))
{
    const QuietFakeRenderer renderer;
    const SGRTEX::TextureFile file = makeLayerFile();
    for (auto _ : state)
    {
        SGRTEX_createTextureSet("big", {&file, 1});
        // Deleted within the timed part, so that each round composes the page from nothing and
        // textures don't pile up.
        SGR_deleteObjects();
    }
}

HOT_PATH("scene: a frame of lab render, without allocations", at_most(100, "us"))
{
    const QuietFakeRenderer renderer;
    const Lab::Showcase showcase;
    // The lambda keeps its own frame counter, which is why it is mutable.
    auto drawFrame = [&, frame = 0]() mutable
    {
        // The texture code changes with each frame, "chek" on odd ones and "whit" on even ones, so
        // a frame can't simply repeat the choice of the last.
        gMatchSetup.cornerFlags[0].nAnimationFrame = std::int32_t(SGRTEX_code(++frame % 2 ? "chek" : "whit"));
        SGR_beginFrame(FrameClear::yes);
        showcase.drawScene(0);
        showcase.drawLabelsAndPage();
        RENDERSTATS_draw();
        SGR_endFrame();
        RENDERSTATS_update();
    };
    // What is allocated on first use is allowed. Three frames get it out of the way before the
    // counting starts.
    for (int warmUp = 0; warmUp < 3; ++warmUp)
        drawFrame();
    std::size_t allocations = 0;
    for (auto _ : state)
    {
        // Counted around the frame alone, so the benchmark's own loop can't add to the sum.
        const std::size_t before = countAllocations();
        drawFrame();
        allocations += countAllocations() - before;
    }
    if (allocations)
        state.SkipWithError("a frame allocates");
}

HOT_PATH("models: 2,000 draw records with a matrix each", at_most(1, "ms"))
{
    const QuietFakeRenderer renderer;
    Lab::Exhibit ball("data/lab/models/sphere.o");
    SGR_beginFrame(FrameClear::no);
    Lab::aimCamera({}, 20000, 0, 0, 30);
    for (auto _ : state)
        for (int draw = 0; draw < 2000; ++draw)
        {
            // Moved before every draw, from x 0 to 1999, so that no two draws of a round share a
            // matrix.
            ball.transform.SetTranslation(float(draw), 0, 0);
            ball.model()->Draw(ball.transform);
        }
}

HOT_PATH("lighting: the light at 25 positions", at_most(10, "us"))
{
    LightingRecord record;
    // Whole numbers this small are exact in a float, so the loop runs 25 times, and the last
    // position is 2400, 0, 1200.
    for (auto _ : state)
        for (float x = 0; x < 25; ++x)
            benchmark::DoNotOptimize(LIGHTS_applyToModel(record, {100 * x, 0, 50 * x}).data());
}
