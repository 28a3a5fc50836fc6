// Runs the menus at the right moments of the program: in the front end, and again over a match.

#include "audio/music/music.h"
#include "gui/host/integration.h"
#include "gui/host/language.h"
#include "render/frame/renderer.h"
#include "shell/moments.h"
#include "shell/state.h"

namespace
{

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
    MUSIC_songHook = FE_showTunesOverlay;
    FE_loadGlobalMovie();
}

// Once for each input frame, in the front end and over a match alike: what a menu does must depend on the
// input alone, and not on the number of pictures or the time that they take.
void stepMenus()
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
    if (KIVINTEGRATION_isRunning())
        LOADBAR_hide();
}

void drawMenus()
{
    if (KIVINTEGRATION_isRunning())
        KIVINTEGRATION_render();
}

const ShellStep kChooseLanguage(StartUp::language, "language", FE_initLanguage);
const ShellStep kEnterMenus(FrontEndEntry::menus, "menus", enterFrontEndMenus);
const ShellStep kStepMenus(FrontEndStep::menus, "menus", stepMenus);
const ShellStep kLeaveMenus(FrontEndExit::menus, "menus", KIVINTEGRATION_shutdown);
const ShellStep kShowLoading(MatchEntry::loader, "loading screen", showLoadingScreen);
const ShellStep kHideLoading(MatchEntry::finished, "loading screen", hideLoadingScreen);
const ShellStep kStepMatchMenus(MatchStep::menus, "menus", stepMenus);
const ShellStep kStepPauseMenus(PausedMatchStep::menus, "menus", stepMenus);
const ShellStep kLeaveMatchMenus(MatchEnd::menus, "menus", KIVINTEGRATION_shutdown);
const ShellStep kDrawMenus(Picture::menus, "menus", drawMenus);

} // namespace
