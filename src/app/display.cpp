#include "app/display.h"

#include "render/frame/configuration.h"
#include "render/frame/font_buffers.h"
#include "render/frame/immediate.h"
#include "render/frame/renderer.h"
#include "render/scene/model_files.h"
#include "shell/moments.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

enum class VSyncMode
{
    automatic,
    off,
    on,
    tripleBuffered
};

VSyncMode chooseVSyncMode()
{
    constexpr int kMegabytesForTripleBuffering = 26;
    const auto mode = VSyncMode(VAR_getint("VSYNC_MODE"));
    if (mode >= VSyncMode::off && mode <= VSyncMode::tripleBuffered)
        return mode;
    const AdapterInfo& adapter = SGR_getAdapter();
    return adapter.videoMegabytes >= kMegabytesForTripleBuffering && !adapter.quirks.noTripleBuffering
               ? VSyncMode::tripleBuffered
               : VSyncMode::off;
}

constexpr std::array kDisplaySettings = {VAR_name("DISPLAY/WIDTH"), VAR_name("DISPLAY/HEIGHT"),
                                         VAR_name("DISPLAY/WINDOWED"), VAR_name("DISPLAY/GAMMA")};
std::array<std::string, kDisplaySettings.size()> s_shownSettings;
bool s_displaySettingsWritten = false;

// Returns whether the settings have changed since the last call.
bool noteDisplaySettings()
{
    std::array<std::string, kDisplaySettings.size()> now;
    std::ranges::transform(kDisplaySettings, now.begin(), VAR_format);
    return std::exchange(s_shownSettings, now) != now;
}

// The options change these settings. The display follows between two frames.
void followDisplaySettings()
{
    if (std::exchange(s_displaySettingsWritten, false) && noteDisplaySettings())
        APP_setdisplaymode();
}

void openDisplay()
{
    if (!WINDOW_hasScreen())
        PRINT_message("GAME_init - there is no screen: the picture is drawn in memory\n");
    if (!SGR_detectAdapter())
        ERROR_report("GAME_init - this machine cannot draw\n");
    APP_setdisplaymode();
    if (!SGR_init(APP_windowTitle()))
        ERROR_report("GAME_init - the display cannot be opened\n");
    APP_followdisplaysettings();
}

void loadRenderMethods()
{
    if (!SGR_loadRenderMethods())
        ERROR_report("GAME_init - the game's files are missing or damaged\n");
}

void shareDefaultFont()
{
    if (!SGR_isInitialised())
        return;
    for (int slot = 0; slot < kDefaultFontSlot; ++slot)
        RMFONTBUFFER_loadFont(slot, {});
}

const ShellStep kDisplay(StartUp::window, "display", openDisplay);
const ShellStep kMethods(StartUp::renderer, "render methods", loadRenderMethods);
const ShellStep kFonts(StartUp::fonts, "font buffers", RMFONTBUFFER_reset);
const ShellStep kConfiguration(StartUp::renderConfig, "render configuration", RMCONFIG_selectActive);
const ShellStep kMenuFonts(FrontEndEntry::fonts, "font buffers", shareDefaultFont);
const ShellStep kReleaseFonts(FrontEndExit::fonts, "font buffers", RMFONTBUFFER_releaseAll);
const ShellStep kReleaseTextures(FrontEndExit::textures, "immediate textures", SGR_releaseTARs);
const ShellStep kQuality(MatchEntry::flow, "render quality",
                         []
                         {
                             if (SGR_isInitialised())
                                 RMCONFIG_followQualityOption();
                         });

} // namespace

const char* APP_windowTitle()
{
    return VAR_getint("DEMO_MODE") ? "FROV QUOR 2004 - Demo" : "FROV QUOR 2004";
}

void APP_followdisplaysettings()
{
    noteDisplaySettings();
    for (const std::string_view name : kDisplaySettings)
        VAR_setcallback(name, [](std::string_view, const VarValue&) { s_displaySettingsWritten = true; });
    SYNCTASK_add(followDisplaySettings, 0, 0);
}

void APP_setdisplaymode()
{
    const VSyncMode vsync = chooseVSyncMode();
    SGR_setVSync(vsync != VSyncMode::off);
    SGR_setTripleBuffering(vsync == VSyncMode::tripleBuffered);
    SGR_getDisplay().SetGamma(VAR_getfloat("DISPLAY/GAMMA"));
    const int width = VAR_getint("DISPLAY/WIDTH"), height = VAR_getint("DISPLAY/HEIGHT");
    VAR_setint("OPTIONS/WIDESCREEN", width * 3 != height * 4);
    if (!SGR_setDisplayMode({.width = width,
                             .height = height,
                             .colourBits = 32,
                             .windowed = VAR_getint("DISPLAY/WINDOWED") != 0}))
        ERROR_report("APP_setdisplaymode - the display cannot be opened\n");
}
