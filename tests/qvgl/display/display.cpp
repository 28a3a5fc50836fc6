/*
 * Opens, resets, loses and closes displays and checks what becomes of the device, its windows and
 * the members that follow it. All tests but the last run on the fixture's fake adapter: they set
 * its flags, call the display and read the outcome from settings, counters or return values. Open
 * serves for the first device and for later changes alike, so several tests call it repeatedly.
 * The screenshot test makes its own manager and compares a file byte by byte.
 */
#include "qvgl/display/display.h"
#include "fake_display.h"
#include "file/files.h"
#include "file/folder.h"
#include "qvgl/display/device_state.h"

namespace
{

// The hooks capture nothing, so they leave their traces in this global, as letter, mark and space;
// callsOf empties it before each action.
std::string s_calls;

// One set of hooks for each letter, so a trace tells which member was called.
template<char Letter>
constexpr QVGL::DeviceHooks kNoted = {
    .firstOpen =
        [] {
            s_calls += {Letter, '1', ' '};
        },
    .open =
        [] {
            s_calls += {Letter, 'o', ' '};
        },
    .beforeReset =
        [] {
            s_calls += {Letter, '-', ' '};
        },
    .afterReset =
        [] {
            s_calls += {Letter, '+', ' '};
        },
    .forget =
        [] {
            s_calls += {Letter, 'f', ' '};
        },
    .close =
        [] {
            s_calls += {Letter, 'c', ' '};
        },
};

TEST_F(FakeDisplay, membersAreCalledInTheirOrder)
{
    // They register in whatever order files are linked.
    const QVGL::DeviceMember textures(QVGL::DevicePlace::textures, kNoted<'t'>);
    const QVGL::DeviceMember methods(QVGL::DevicePlace::renderMethods, kNoted<'m'>);
    const QVGL::DeviceMember buffers(QVGL::DevicePlace::buffers, kNoted<'b'>);
    const auto callsOf = [&](auto action)
    {
        s_calls.clear();
        action();
        return s_calls;
    };
    // One hook goes round all members before the next begins, and the order is that of
    // DevicePlace, not of registration: t came first above but is called last.
    EXPECT_EQ(callsOf([&] { EXPECT_TRUE(display->Open()); }), "m1 b1 t1 mo bo to mf bf tf ");
    display->SetResolution(800, 600);
    // A second Open resets the device it has: firstOpen isn't called again, and the reset pair
    // runs ahead of open.
    EXPECT_EQ(callsOf([&] { EXPECT_TRUE(display->Open()); }), "m- b- t- m+ b+ t+ mo bo to mf bf tf ");
    EXPECT_EQ(callsOf([&] { manager.DestroyDisplay(display); }), "mc bc tc ");
}

TEST_F(FakeDisplay, lostDeviceComesBackWithItsStates)
{
    ASSERT_TRUE(display->Open());
    display->SetStencilFunc(GpuCompare::notEqual);
    display->SetZWriteEnable(false);
    const GpuBuffer buffer = QVGL::GetDevice()->makeBuffer(100);
    int waits = 0, restored = 0;
    display->SetLostDeviceCallback(
        [&]
        {
            // The third call ends the wait: it moves the status from lost to notReset, and the
            // same Flip then resets the device.
            if (++waits == 3)
                system->status = GpuStatus::notReset;
        });
    display->SetRestoreCallback([&] { ++restored; });

    display->Flip();
    EXPECT_EQ(waits, 0);
    system->status = GpuStatus::lost;
    QVGL::gPrimitiveType = std::uint32_t(GpuPrimitive::triangles);
    const std::uint64_t draws = counts().draws;
    const float triangle[9] = {};
    QVGL::SetVertexShaderCached(GpuVertexShader(GpuVertexFormat::kPosition));
    QVGL::DrawPrimitiveUPCounted(3, triangle, 12);
    EXPECT_EQ(counts().draws, draws); // nothing is drawn on it
    display->Flip();
    EXPECT_EQ(waits, 3);
    EXPECT_EQ(restored, 1);
    EXPECT_EQ(QVGL::GetDevice()->status(), GpuStatus::ready);
    EXPECT_EQ(QVGL::GetDevice()->settings()[GpuState::stencilCompare], std::uint32_t(GpuCompare::notEqual));
    EXPECT_EQ(QVGL::GetDevice()->settings()[GpuState::depthWrite], 0u);
    // States come back but buffers don't: locking one made before the reset gives nothing.
    EXPECT_TRUE(QVGL::GetDevice()->lock(buffer, 0, 100, GpuLock::discard).empty());

    // One that cannot be reset closes the window.
    bool closed = false;
    setwindowhandler([&](const WindowMessage& message)
                     { return closed |= message.kind == WindowMessage::close; });
    system->status = GpuStatus::notReset;
    system->resets = false;
    display->Flip();
    display->PumpMessages();
    EXPECT_TRUE(closed);
    // The handler refers to the local closed, so it must not outlive the test.
    setwindowhandler(nullptr);
}

TEST_F(FakeDisplay, windowModes)
{
    using enum QVGL::WindowMode;
    ASSERT_TRUE(display->Open());
    Window* const own = getmainwindow();
    ASSERT_TRUE(own);
    display->SetWindowMode(fullScreen);
    EXPECT_TRUE(display->Open());
    EXPECT_EQ(getmainwindow(), own);

    display->SetWindowMode(externalWindowed);
    EXPECT_FALSE(display->Open()) << "there is no window yet";
    const auto external = WINDOW_open("test", 300, 200, WindowStyle::framed);
    display->SetExternalWindow(external.get());
    EXPECT_TRUE(display->Open());
    // From here on own points to a window that no longer exists.
    EXPECT_EQ(getmainwindow(), nullptr) << "the display's own is gone";
    EXPECT_EQ(QVGL::GetDevice()->setup().window, external.get());
    display->SetWindowMode(externalFullScreen);
    EXPECT_TRUE(display->Open());

    display->SetWindowMode(windowed);
    EXPECT_TRUE(display->Open());
    EXPECT_TRUE(getmainwindow());
    EXPECT_EQ(external->size(), (WindowSize{300, 200})) << "the caller's window is left alone";
    // Five opens went through, yet only one device is open.
    EXPECT_EQ(system->openDevices, 1);
}

TEST_F(FakeDisplay, presentsToTheFirstBuffer)
{
    display->SetBackBufferCount(2);
    ASSERT_TRUE(display->Open());
    const auto presents = [&](auto action)
    {
        const std::uint64_t before = counts().presents;
        action();
        return counts().presents - before;
    };
    EXPECT_EQ(presents([&] { display->PresentToFirstBuffer(); }), 2u); // from 1 over 2 to 0
    // Three buffers go round: two flips lead from 0 to 2, so one more present comes back to 0.
    display->Flip();
    display->Flip();
    EXPECT_EQ(presents([&] { display->PresentToFirstBuffer(); }), 1u);
}

TEST_F(FakeDisplay, refusesWhatItCannotDo)
{
    EXPECT_TRUE(display->SetWindowTitle(std::string(255, 'x')));
    EXPECT_FALSE(display->SetWindowTitle(std::string(256, 'x')));
    system->opens = false;
    EXPECT_FALSE(display->Open());
    EXPECT_FALSE(manager.GetProblem().empty());
    // The manager held the fixture's display and system, so neither pointer is used after this.
    manager.Shutdown();
    auto broken = std::make_unique<FakeGpuSystem>();
    broken->opens = false;
    EXPECT_FALSE(manager.Init(std::move(broken)));
}

// This test needs a real graphics driver, because it compares the pixels in the file.
TEST(Screenshot, isWrittenWholeOrNotAtAll)
{
    WINDOW_useNoScreen();
    const TestFolder folder;
    for (const int bits : {32, 16})
    {
        QVGL::DisplayManager manager;
        ASSERT_TRUE(manager.Init()) << manager.GetProblem();
        QVGL::PCDisplay& display = *manager.CreateDisplay();
        display.SetResolution(5, 3);
        display.SetColourDepth(bits);
        ASSERT_TRUE(display.Open());
        QVGL::ViewPort& port = *display.CreateViewPort();
        // Only the top one of the three rows is cleared to the colour; the others are expected to
        // be black.
        port.SetRect(0, 0, 5, 1, 0, 1);
        port.SetClearColour(0x00FF8010);
        port.Begin();
        port.Clear(QVGL::kClearColour);
        port.End();

        const std::string path = folder.path("shot.tga");
        ASSERT_TRUE(display.SaveScreenshot(path, true));
        const std::string file = FILE_readtext(path).value();
        std::string expected({0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 5, 0, 3, 0, char(bits), 0x28});
        // With 16 bits each part keeps its top 5: FF, 80 and 10 become 31, 16 and 2. With the
        // highest bit set that is 0xFE02, stored low byte first.
        const std::string colour = bits == 32 ? "\x10\x80\xFF\xFF" : "\x02\xFE";
        // The length is given because a string made from a plain literal would end at its first
        // zero.
        const std::string black = bits == 32 ? std::string("\0\0\0\xFF", 4) : std::string("\0\x80", 2);
        for (int pixel = 0; pixel < 15; ++pixel)
            expected += pixel < 5 ? colour : black;
        EXPECT_EQ(file, expected) << bits;
        EXPECT_FALSE(display.SaveScreenshot(folder.path("none/shot.tga"), true));
    }
}

} // namespace
