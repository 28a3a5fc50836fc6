#include "gui/screens/flow.h"

#include "gui/host/integration.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/control/control.h"

namespace
{

// Returns what follows this one of the demo's three sheets.
std::string nextSheet(std::string_view sheet)
{
    if (sheet == "demo/OTB1")
        return "demo/OTB2";
    if (sheet == "demo/OTB2")
        return "demo/WhatsNew";
    if (sheet != "demo/WhatsNew")
        return "demo/OTB1";
    VAR_setint("DEMO_TO_SELL_SHEETS", 0);
    return "demo/demo_lgl";
}

// Returns the screen with which a demo goes on, or nothing when it is over and the program ends.
std::string findDemoScreen()
{
    constexpr int kEndsAfterMatch = 3;
    if (std::exchange(FE_firstStateRequest, false))
        return "demo/demo_lgl";
    if (VAR_getint("DEMO_TO_SELL_SHEETS"))
    {
        if (VAR_getint("DEMO_OTB_SELL_VIDEOS"))
            return nextSheet(std::exchange(FE_nextScreen, {}));
        VAR_setint("DEMO_TO_SELL_SHEETS", 0);
        return "demo/Sell1";
    }
    if (VAR_getint("GUI_DEMO_FLOW") != kEndsAfterMatch)
        return "demo/50d_titl";
    APP_quitGame();
    return {};
}

// Answers with a bare screen name, or with nothing for the title.
FeReply answerGameState(const FeArgs&)
{
    if (VAR_getint("GUI_DEMO_FLOW") && FE_inFrontEnd)
        if (std::string screen = findDemoScreen(); !screen.empty())
            return screen;
    const bool isFirst = std::exchange(FE_firstStateRequest, false) && !VAR_getint("SKIP_FE");
    if (isFirst && VAR_getint("QUICK_ONLINE"))
        return "online/58_ps2";
    if (isFirst && !VAR_getint("SKIP_TITLE"))
        return {};
    if (FE_inFrontEnd)
    {
        if (VAR_getint("QVSO_MODE"))
            FE_nextScreen = "friendly/08_ss";
        else
            TM::nextCompetitionScreen();
    }
    if (!FE_nextScreen.empty())
        return std::exchange(FE_nextScreen, {});
    for (const std::string_view mode :
         {VAR_name("PRACTICE_MODE"), VAR_name("IS_ONLINE_FLOW"), VAR_name("QVSO_MODE")})
        VAR_setint(mode, 0);
    return "main/01_main";
}

// What the movies note for each other: the menu that was left last, and a screen by its number.
int s_lastMenu = 0, s_nextScreenNumber = -1;

void noteNextScreen(const FeArgs& arguments)
{
    FE_nextScreen.clear();
    s_nextScreenNumber = FEARGS_getInt(arguments, "quor_nextscreen");
}

const DataHandler kGameState("game_state", answerGameState);
const DataHandler kInMatch("game_in_be", [](const FeArgs&) { return FeReply(FE_inFrontEnd ? "0" : "1"); });

template<bool on>
void showLoading(const FeArgs&)
{
    if (KIVINTEGRATION_isRunning())
        FE_setLoadingText(on);
}

const CommandHandler kShowLoading("quor_display_loading", showLoading<true>);
const CommandHandler kHideLoading("quor_hide_loading", showLoading<false>);
const CommandHandler kNoteMenu("game_main_menu_which_sub", [](const FeArgs& arguments)
                               { s_lastMenu = FEARGS_getInt(arguments, "submenu"); });
const DataHandler kLastMenu("data_main_menu_which_sub",
                            [](const FeArgs&) { return FEREPLY_withInt("previousSubMenu", s_lastMenu); });
const CommandHandler kNoteNextScreen("quor_set_nextscreen", noteNextScreen);
const DataHandler kNextScreen("quor_data_nextscreen", [](const FeArgs&)
                              { return FEREPLY_withInt("quor_nextscreen", s_nextScreenNumber); });
const CommandHandler kGameStart("game_start", [](const FeArgs&) { FE_inFrontEnd = false; });
const CommandHandler kGameExit("game_exit_to_windows", [](const FeArgs&) { APP_quitGame(); });

} // namespace
