#include "qvgl/display/device_state.h"
#include "render/fake_renderer.h"
#include "render/frame/configuration.h"
#include "render/frame/font_buffers.h"
#include "render/frame/overlays.h"
#include "render/frame/projection.h"
#include "render/frame/screen_quads.h"
#include "render/frame/statistics.h"
#include "render/frame/text_cache.h"
#include "system/settings.h"

using RendererFrame = FakeRenderer;

TEST_F(RendererFrame, IsOpenedAndPresentedOnce)
{
    const std::uint32_t before = QVGL::gFramesPresented;
    SGR_endFrame();
    SGR_beginFrame(FrameClear::yes);
    SGR_beginFrame(FrameClear::yes);
    SGR_endFrame();
    SGR_endFrame();
    EXPECT_EQ(QVGL::gFramesPresented, before + 1);
}

TEST_F(RendererFrame, KeepsItsStencilAndCoversTheScreenInANewMode)
{
    ASSERT_TRUE(SGR_setDisplayMode({800, 600, 32, true}));
    EXPECT_EQ(SGR_getMainViewPort().GetRect().width, 800);
    EXPECT_EQ(QVGL::GetDevice()->setup().depth, GpuFormat::d24s8);

    const int small = SGR_createViewPort();
    SGR_setViewPortRect(small, {5, 5, 10, 64});
    SGR_selectViewPort(small);
    EXPECT_EQ(SGR_getAspect(), 0.5f);
}

// A unit is as long to the side as upwards, and the height of the view does not depend on the width.
TEST_F(RendererFrame, WidescreenKeepsProportionsAndTheVerticalView)
{
    const Perspective perspective = {60, 5, 1000};
    constexpr float kPixelsOfUnit = 0.01f * 554.26f; // at a distance of 100, in a picture 480 high
    for (const auto& [width, fieldOfView] :
         {std::pair(600, 56.8f), {640, 60.0f}, {768, 69.4f}, {853, 75.1f}, {1120, 90.6f}})
    {
        ASSERT_TRUE(SGR_setDisplayMode({width, 480, 32, true}));
        SGR_setWidescreen(true);
        SGR_setPerspective(perspective);
        const Vector4 pixel = SGR_projectToScreen({10, 20, -100});
        EXPECT_NEAR(SGR_getPerspective().fieldOfView, fieldOfView, 0.1f);
        EXPECT_NEAR(pixel.x - float(width) / 2, 10 * kPixelsOfUnit, 0.01f);
        EXPECT_NEAR(240 - pixel.y, 20 * kPixelsOfUnit, 0.01f);
    }
    SGR_setWidescreen(false); // what fills a 4:3 picture fills this one
    SGR_setPerspective(perspective);
    EXPECT_NEAR(SGR_projectToScreen({57.73f, 0, -100}).x, 1120, 0.5f);
}

TEST_F(RendererFrame, CachesFiftyImmediateTextures)
{
    const int before = system->textures;
    std::vector<OwnedShape> shapes;
    SGR_beginFrame(FrameClear::no);
    for (int i = 0; i < 60; ++i)
    {
        shapes.push_back(SHAPE_create({.width = 4, .height = 4}));
        RMSCREENFX_drawFlatQuad(~0u, {0, 0, 4, 4}, shapes.back().get());
    }
    EXPECT_EQ(QVGL::GetStatPolygons(), 120u);
    EXPECT_EQ(system->textures, before + 50);
    SGR_releaseTARs();
    EXPECT_EQ(system->textures, before);
}

TEST_F(RendererFrame, WrapsLogLinesAndDropsSurplusBoxes)
{
    SGR_resetMessageLog();
    SGR_print("%s\nend\n", std::string(200, 'x').c_str());
    const std::size_t lengths[] = {3, 40, 80, 80, 0};
    for (int age = 0; age < 5; ++age)
        EXPECT_EQ(SGR_getLogLine(age).size(), lengths[age]);

    SGR_beginFrame(FrameClear::no);
    for (int i = 0; i < 70; ++i)
        SGR_debugBoxAround({}, 1);
    SGR_endFrame();
    EXPECT_EQ(QVGL::GetStatVertices(), 64u * 24);
}

TEST_F(RendererFrame, StatisticsAverageOverBlocksOfSixty)
{
    constexpr int kAverage = 6, kLast = 7, kBlock = 8; // the polygon counters
    RENDERSTATS_reset();
    for (int frame = 1; frame <= 60; ++frame)
    {
        EXPECT_EQ(RENDERSTATS_getValue(kBlock), 0);
        QVGL::gRenderStats.polygons = std::uint32_t(frame);
        RENDERSTATS_update();
    }
    EXPECT_EQ(RENDERSTATS_getValue(kAverage), 30.5f);
    EXPECT_EQ(RENDERSTATS_getValue(kLast), 60);
    EXPECT_EQ(RENDERSTATS_getValue(kBlock), 30.5f);
}

TEST_F(RendererFrame, FontSlotsFallBackOnTheDefaultFont)
{
    RMFONTBUFFER_reset();
    const int textures = system->textures;
    RMFONTBUFFER_loadFont(0, "data/fonts/default.fnt");
    RMFONTBUFFER_loadFont(1, {});
    RMFONTBUFFER_loadFont(2, "data/fonts/missing.fnt");
    EXPECT_LT(RMFONTBUFFER_measureText(0, u"Goal"), RMFONTBUFFER_measureText(1, u"Goal"));
    RMFONTBUFFER_drawText(u"Goal", ~0u, 0, 0);
    EXPECT_EQ(RMFONTBUFFER_getCurrentSlot(), kDefaultFontSlot);

    RMFONTBUFFER_clearInUse();
    RMFONTBUFFER_freeUnused();
    RMFONTBUFFER_freeSlot(1);
    EXPECT_EQ(system->textures, textures);
}

TEST(RenderConfig, LoadsTheCommonFileFirstAndTellsEachListenerOnce)
{
    static int s_calls = 0;
    const auto count = +[] { ++s_calls; };
    RMCONFIG_addListener(count);
    RMCONFIG_addListener(count);
    RMCONFIG_setActive(RenderConfig::low);
    EXPECT_EQ(VAR_getint("RMCONFIG_DATA/CROWD_ANIMATION"), 0);
    RMCONFIG_setActive(RenderConfig::medium);
    EXPECT_EQ(VAR_getint("RMCONFIG_DATA/CROWD_ANIMATION"), 1);
    RMCONFIG_selectActive();
    EXPECT_EQ(s_calls, 2);
}

TEST(TextCache, EveryEntryFollowsTheLanguage)
{
    constexpr TextId kText = {7};
    QueryString entries[2];
    for (const char* language : {"fre", "eng"})
    {
        VAR_setstring("OPTIONS/TEXT_LANGUAGE", language);
        for (QueryString& entry : entries)
        {
            EXPECT_TRUE(RMINDICATOR_cacheText(kText, entry));
            EXPECT_FALSE(RMINDICATOR_cacheText(kText, entry));
        }
    }
}
