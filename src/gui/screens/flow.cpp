#include "gui/screens/flow.h"

#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"

namespace
{

// Answers with a bare screen name, or with nothing for the title.
FeReply answerGameState(const FeArgs&)
{
    if (std::exchange(FE_firstStateRequest, false) && !VAR_getint("SKIP_TITLE") && !VAR_getint("SKIP_FE"))
        return {};
    if (!FE_nextScreen.empty())
        return std::exchange(FE_nextScreen, {});
    VAR_setint("PRACTICE_MODE", 0);
    return "main/01_main";
}

const DataHandler kGameState("game_state", answerGameState);
const DataHandler kInMatch("game_in_be", [](const FeArgs&) { return FeReply(FE_inFrontEnd ? "0" : "1"); });
const CommandHandler kGameStart("game_start", [](const FeArgs&) { FE_inFrontEnd = false; });
const CommandHandler kGameExit("game_exit_to_windows", [](const FeArgs&) { APP_quitGame(); });

} // namespace
