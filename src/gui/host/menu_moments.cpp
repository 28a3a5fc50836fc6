// Joins the menus' host to the program's moments: it runs while the front end does, and again during a match.

#include "gui/host/integration.h"
#include "gui/host/language.h"
#include "platform/clock.h"
#include "render/frame/renderer.h"
#include "shell/clock.h"
#include "shell/moments.h"
#include "shell/state.h"

namespace
{

std::optional<std::uint64_t> s_matchMillisecond; // of the last update over a match; empty in the front end

std::uint64_t presentMillisecond()
{
    constexpr std::uint64_t kNanosecondsPerMillisecond = 1'000'000;
    return PLATFORM_nanoseconds() / kNanosecondsPerMillisecond;
}

void startHost()
{
    KIVINTEGRATION_init();
    SGR_setClearColour(0.043f, 0.071f, 0.125f); // the backdrop's ink, so that no frame is black
}

void enterFrontEndMenus()
{
    if (!FE_inFrontEnd || !SGR_isInitialised())
        return;
    startHost();
    FE_loadGlobalMovie();
}

void stepFrontEndMenus()
{
    KIVINTEGRATION_takeInput();
    if (KIVINTEGRATION_isRunning())
        KIVINTEGRATION_update();
}

void showLoadingScreen()
{
    if (!SGR_isInitialised())
        return;
    startHost();
    LOADBAR_show();
}

void hideLoadingScreen()
{
    if (!KIVINTEGRATION_isRunning())
        return;
    LOADBAR_hide();
    s_matchMillisecond = presentMillisecond();
}

// A match draws at the screen's rate, so there the movies follow the clock.
void drawMenus()
{
    constexpr std::uint64_t kLongestStep = 100; // milliseconds
    if (!KIVINTEGRATION_isRunning())
        return;
    if (s_matchMillisecond)
    {
        if (CLOCK_isPaused()) // no step runs, but an input frame is fetched for each picture
            KIVINTEGRATION_takeInput();
        const std::uint64_t now = presentMillisecond();
        KIVINTEGRATION_update(
            std::uint32_t(std::min(now - std::exchange(*s_matchMillisecond, now), kLongestStep)));
    }
    KIVINTEGRATION_render();
}

void stopHost()
{
    KIVINTEGRATION_shutdown();
    s_matchMillisecond.reset();
}

const ShellStep kChooseLanguage(StartUp::language, "language", FE_initLanguage);
const ShellStep kEnterMenus(FrontEndEntry::menus, "menus", enterFrontEndMenus);
const ShellStep kStepMenus(FrontEndStep::menus, "menus", stepFrontEndMenus);
const ShellStep kLeaveMenus(FrontEndExit::menus, "menus", stopHost);
const ShellStep kShowLoading(MatchEntry::loader, "loading screen", showLoadingScreen);
const ShellStep kHideLoading(MatchEntry::finished, "loading screen", hideLoadingScreen);
const ShellStep kMatchInput(MatchStep::flow, "menu input", KIVINTEGRATION_takeInput);
const ShellStep kLeaveMatchMenus(MatchEnd::menus, "menus", stopHost);
const ShellStep kDrawMenus(Picture::menus, "menus", drawMenus);

} // namespace
