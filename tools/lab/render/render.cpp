// lab render shows the scene renderer at work, and checks it on the real driver.

#include "file/config.h"
#include "lab/lab.h"
#include "lab/render/checks.h"
#include "lab/render/showcase.h"
#include "platform/clock.h"
#include "render/frame/overlays.h"
#include "render/frame/statistics.h"
#include "render/scene/pool_report.h"

namespace
{

// Draws from back to front: the scene, then labels and page, then statistics and overlays on top.
// Both the picture and the window use it, inside an open frame.
void drawShowcase(const Lab::Showcase& showcase, float seconds)
{
    showcase.drawScene(seconds);
    showcase.drawLabelsAndPage();
    RENDERSTATS_draw();
    SGR_drawOverlays();
}

bool savePicture(const Lab::Showcase& showcase, const std::string& file)
{
    constexpr int kFramesForStatistics = 62; // a block of 60 after the first frame, and one that shows it
    Forge::Picture picture;
    // The showcase stands at time 0 throughout, so only the statistics move on from frame to
    // frame. The last picture is the one that is saved.
    for (int frame = 0; frame < kFramesForStatistics; ++frame)
    {
        picture = Lab::captureFrame([&] { drawShowcase(showcase, 0); });
        RENDERSTATS_update();
    }
    return Forge::writePicture(picture, file);
}

void showUntilClosed(const Lab::Showcase& showcase)
{
    bool closed = false;
    // The handler refers to the local flag, so it must be taken away before this function returns.
    // Once set, the flag stays set whatever messages follow.
    setwindowhandler([&](const WindowMessage& message)
                     { return closed |= message.kind == WindowMessage::close; });
    for (const std::uint64_t start = PLATFORM_nanoseconds(); !closed; RENDERSTATS_update())
    {
        SGR_beginFrame(FrameClear::yes);
        // The start is subtracted as an integer, before the conversion, so that the float has to
        // hold only the time elapsed: 2,500,000,000 gives 2.5 seconds.
        drawShowcase(showcase, float(PLATFORM_nanoseconds() - start) * 1e-9f);
        SGR_endFrame();
    }
    setwindowhandler(nullptr);
}

bool showScene(const Lab::Arguments& arguments)
{
    const Lab::Showcase showcase(arguments.value("--scene", Lab::kShowcaseScene));
    if (!showcase.scene())
        return false;
    // The report follows the loading of the scene, so that its textures and models are already
    // there.
    if (arguments.has("--pools"))
        SGR_reportPools(true);
    RENDERSTATS_setMode(RenderStatsMode::all);
    if (arguments.has("--png"))
        return savePicture(showcase, arguments.value("--png"));
    showUntilClosed(showcase);
    return true;
}

int show(const Lab::Arguments& arguments)
{
    const bool checks = arguments.has("--check");
    CONFIG_load(arguments.settings());
    // The settings and the choice of no screen must come before startRenderer, which opens the
    // display.
    if (checks || arguments.has("--png"))
        WINDOW_useNoScreen();
    // Neither checks nor scene run if the start fails. The checks take precedence over the options
    // for a scene or a picture.
    const bool succeeded = Lab::startRenderer("lab render", checks ? 640 : 1280, checks ? 480 : 720) &&
                           (checks ? Lab::runRenderChecks() : showScene(arguments));
    // Reached on failure too. The showcase is local to showScene and has been destroyed by now.
    SGR_shutdown();
    return succeeded ? 0 : 1;
}

const Lab::Subject kSubject("render", "a scene from text, with skinning, lights, shadows and a composed page",
                            {{"--png FILE", "draws into a picture, not a window"},
                             {"--scene FILE", "shows another compiled scene"},
                             {"--pools", "prints the memory that its textures and models take"},
                             {"--check", "checks drawing, skinning, light, shadows, reloading and resets"},
                             Lab::kSettingsOption},
                            show);

} // namespace
