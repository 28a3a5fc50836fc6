// What the library makes of an adapter, and what it tells a device.
#include "fake_display.h"
#include "qvgl/display/device_caps.h"
#include "qvgl/display/device_state.h"

namespace
{

// Asks for depth and stencil bits on adapters that offer different formats. A format has to be
// listed in depths and in matchingDepths too. After Open the display reports the bits it found,
// not those asked for: 24 + 4 becomes 24 + 8 with d24s8, or 16 + 0 when it falls back to d16. If
// it finds none, the asked numbers stay and Open still succeeds.
TEST_F(FakeDisplay, depthFormats)
{
    const std::vector<GpuFormat> all = {GpuFormat::d16,   GpuFormat::d15s1,   GpuFormat::d24x8,
                                        GpuFormat::d24s8, GpuFormat::d24x4s4, GpuFormat::d32};
    const auto without = [&](std::vector<GpuFormat> gone)
    {
        // A copy is thinned out, so the full list stays whole for the other cases.
        std::vector<GpuFormat> rest = all;
        std::erase_if(rest, [&](GpuFormat format) { return std::ranges::count(gone, format) > 0; });
        return rest;
    };
    struct Case
    {
        int depth, stencil;
        std::vector<GpuFormat> formats, matching;
        GpuFormat expected;
        int foundDepth, foundStencil;
    };
    const Case cases[] = {
        {16, 0, all, all, GpuFormat::d16, 16, 0},
        {15, 1, all, all, GpuFormat::d15s1, 15, 1},
        {24, 0, all, all, GpuFormat::d24x8, 24, 0},
        {24, 4, all, all, GpuFormat::d24s8, 24, 8},
        {24, 4, without({GpuFormat::d24s8}), all, GpuFormat::d24x4s4, 24, 4},
        {24, 4, without({GpuFormat::d24s8}), without({GpuFormat::d24x4s4}), GpuFormat::d16, 16, 0},
        {32, 0, without({GpuFormat::d32}), all, GpuFormat::d24s8, 24, 8},
        {32, 0, all, without({GpuFormat::d32}), GpuFormat::none, 32, 0}, // the first that exists must match
        {40, 0, all, all, GpuFormat::none, 40, 0},
        {0, 0, all, all, GpuFormat::none, 0, 0},
    };
    display->SetWindowMode(QVGL::WindowMode::fullScreen);
    for (const Case& c : cases)
    {
        system->described.depths = c.formats;
        system->described.matchingDepths = c.matching;
        // Each case has a display of its own, destroyed below, so bits found for one can't carry
        // into the next.
        QVGL::PCDisplay& tried = *manager.CreateDisplay();
        tried.SetResolution(640, 480);
        tried.SetColourDepth(32);
        tried.SetDepthBits(c.depth);
        tried.SetStencilBits(c.stencil);
        ASSERT_TRUE(tried.Open());
        const std::string name = std::to_string(c.depth) + " + " + std::to_string(c.stencil);
        EXPECT_EQ(QVGL::GetDevice()->setup().depth, c.expected) << name;
        EXPECT_EQ(std::pair(tried.GetDepthBits(), tried.GetStencilBits()),
                  std::pair(c.foundDepth, c.foundStencil))
            << name;
        manager.DestroyDisplay(&tried);
    }
}

TEST_F(FakeDisplay, pictureFormats)
{
    using enum GpuFormat;
    system->described.fullScreen = {{r5g6b5, r5g6b5}, {a1r5g5b5, x1r5g5b5}};
    display->SetWindowMode(QVGL::WindowMode::fullScreen);
    display->SetColourDepth(32);
    ASSERT_TRUE(display->Open());
    // The wish for 32 bits gives way to the first 16-bit pair, and from then on the display itself
    // reports 16.
    EXPECT_EQ(display->GetBackBufferFormat(), r5g6b5) << "there is nothing with 32 bits";
    EXPECT_EQ(display->GetColourDepth(), 16);
    EXPECT_TRUE(display->IsDepthFormatSupported(32, 24, 8, false));
    EXPECT_FALSE(display->IsDepthFormatSupported(32, 15, 1, false));

    // With only this format listed, full screen can't open at all, while a window still can.
    system->described.fullScreen = {{r8g8b8, r8g8b8}};
    EXPECT_FALSE(display->Open());
    EXPECT_FALSE(display->IsDepthFormatSupported(16, 16, 0, false));
    EXPECT_TRUE(display->IsDepthFormatSupported(16, 16, 0, true)) << "a window has the desktop's";

    display->SetWindowMode(QVGL::WindowMode::windowed);
    display->SetColourDepth(16);
    display->SetDepthBits(16);
    EXPECT_TRUE(display->Open());
    EXPECT_EQ(display->GetColourDepth(), 32);
    // Asking for 16 bits got a 32-bit format; the sum holds for 24 + 8 as well as for 32 + 0.
    EXPECT_EQ(display->GetDepthBits() + display->GetStencilBits(), 32);
}

TEST_F(FakeDisplay, verticalSync)
{
    display->SetWindowMode(QVGL::WindowMode::fullScreen);
    struct Case
    {
        bool wanted, atOnce, onRefresh, opens, waits;
    };
    // The two wishes fail differently: without presentAtOnce an unwanted wait is accepted and Open
    // succeeds, but without presentOnScreenRefresh a wanted wait makes Open fail.
    for (const Case& c : {Case{true, true, true, true, true}, Case{false, true, true, true, false},
                          Case{false, false, true, true, true}, Case{true, true, false, false, false}})
    {
        system->described.abilities.presentAtOnce = c.atOnce;
        system->described.abilities.presentOnScreenRefresh = c.onRefresh;
        // The abilities change after the fixture has set up the manager, so the capabilities have
        // to be built again.
        QVGL::BuildDeviceCaps(system->described);
        display->SetVSync(c.wanted);
        EXPECT_EQ(display->Open(), c.opens);
        // The && keeps the test from asking for the device's setup after an Open that should fail.
        EXPECT_EQ(c.opens && QVGL::GetDevice()->setup().waitForScreen, c.waits);
    }
}

TEST_F(FakeDisplay, capabilities)
{
    auto& described = system->described;
    described.modes = {
        {800, 600, GpuFormat::r5g6b5}, {800, 600, GpuFormat::r5g6b5}, {800, 600, GpuFormat::x8r8g8b8}};
    // With the two distinct modes above this makes 302, more than the 256 that are kept.
    for (int i = 0; i < 300; ++i)
        described.modes.push_back({1000 + i, 600, GpuFormat::r5g6b5});
    described.textures = {GpuFormat::dxt1};
    QVGL::BuildDeviceCaps(described);
    // The reference is taken once: later calls of BuildDeviceCaps refill the same object, and the
    // loop below reads it through this name.
    const QVGL::DeviceCaps& caps = *QVGL::PCDisplay::GetCaps();
    EXPECT_EQ(caps.modes.size(), 256u);
    EXPECT_EQ(caps.modes[1].format, GpuFormat::x8r8g8b8) << "equal ones count once";
    // Formats the adapter lacks aren't left out; their places hold none.
    EXPECT_EQ(std::ranges::count(caps.textureFormats, GpuFormat::none), 35);

    struct Case
    {
        std::uint32_t id;
        int textures;
        bool tableFog, depthFog, negatesFog, programs;
        float guard;
    };
    for (const Case& c : {
             Case{0x00010001, 8, true, true, false, true, 8192}, // what the machine's own says
             Case{0x10DE0171, 8, true, true, true, false, 8192},
             Case{0x10DE0020, 8, true, true, false, true, 8192},
             Case{0x10024C53, 1, true, false, false, true, 8192},
             Case{0x10025157, 8, false, false, false, false, 8192},
             Case{0x100250FE, 8, true, false, false, true, 8192},
             Case{0x53339102, 8, true, true, false, false, 0},
             Case{0x80867800, 1, true, true, false, true, 8192},
         })
    {
        // Vendor and device are the halves of the id: 0x10DE0171 gives 0x10DE and 0x0171. Nothing
        // else in the description changes between cases, so different results come from the id
        // alone.
        described.vendor = c.id >> 16;
        described.device = c.id & 0xFFFF;
        QVGL::BuildDeviceCaps(described);
        EXPECT_EQ(caps.abilities.textures, c.textures) << std::hex << c.id;
        EXPECT_EQ(caps.abilities.tableFog, c.tableFog) << std::hex << c.id;
        EXPECT_EQ(caps.abilities.depthFog, c.depthFog) << std::hex << c.id;
        EXPECT_EQ(caps.negatesFog, c.negatesFog) << std::hex << c.id;
        EXPECT_EQ(QVGL::UseHardwareVertexShaders(), c.programs) << std::hex << c.id;
        EXPECT_EQ(caps.abilities.guardBand[3], c.guard) << std::hex << c.id;
    }
}

TEST_F(FakeDisplay, statisticsCountWhatChanges)
{
    using namespace QVGL;
    ASSERT_TRUE(display->Open());
    // Pumping messages sets the counters back to zero, as the end of the test shows, so what Open
    // did isn't counted.
    display->PumpMessages();
    const VertexSource vertices = {GetDevice()->makeBuffer(64), 16};
    const IndexSource indices = {GetDevice()->makeBuffer(64)};
    const auto streamChanges = [](auto action)
    {
        const std::uint32_t before = GetStatStreamChanges();
        action();
        return GetStatStreamChanges() - before;
    };
    // Binds the same buffers each time, so a change is counted only where the device no longer has
    // them: one for the stream, one for the indices.
    const auto bind = [&]
    {
        SetStreamSourceCached(0, &vertices);
        SetIndicesPending(&indices);
        ApplyIndices();
    };
    EXPECT_EQ(streamChanges(bind), 2u);
    EXPECT_EQ(streamChanges(bind), 0u);

    SetVertexShaderCached(GpuVertexShader(GpuVertexFormat::kPosition));
    SetVertexShaderCached(GpuVertexShader(GpuVertexFormat::kPosition));
    gPrimitiveType = std::uint32_t(GpuPrimitive::triangleStrip);
    const float places[21] = {};
    const std::uint16_t corners[7] = {};
    // A strip of 7 corners makes 7 - 2 = 5 triangles. Each point is 3 floats, hence the stride of
    // 12 bytes.
    DrawIndexedPrimitiveUPCounted(7, places, 12, 7, corners);
    EXPECT_EQ(streamChanges(bind), 2u) << "the device has neither any more";
    EXPECT_EQ(GetDevice()->settings().streams[0].buffer, vertices.vertices);
    EXPECT_EQ(GetDevice()->settings().indices, indices.indices);
    gPrimitiveType = std::uint32_t(GpuPrimitive::triangles);
    DrawPrimitiveUPCounted(7, places, 12);
    // Drawing without corners costs only the stream; the indices are still on the device.
    EXPECT_EQ(streamChanges(bind), 1u);
    EXPECT_EQ(GetDevice()->settings().indices, indices.indices);
    gPrimitiveType = ~0u; // nothing that can be drawn
    DrawPrimitiveUPCounted(7, places, 12);
    // The strip gives 5 and the list 7 / 3 = 2, with its last point left over. The third draw adds
    // to none of these counters.
    EXPECT_EQ(GetStatPolygons(), 5u + 2u);
    EXPECT_EQ(GetStatVertices(), 14u);
    EXPECT_EQ(GetStatDrawCalls(), 2u);
    EXPECT_EQ(GetStatVertexShaderChanges(), 1u);

    // The device's own count shows that a value it already has isn't passed on.
    const std::uint64_t before = counts().changes;
    SetTextureFactorCached(~0u);
    EXPECT_EQ(counts().changes, before);
    display->PumpMessages();
    EXPECT_EQ(GetStatDrawCalls(), 0u);
}

} // namespace
