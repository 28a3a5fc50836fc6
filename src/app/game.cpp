#include "app/game.h"

#include "app/front_end.h"
#include "app/match.h"
#include "match/flow/screens.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/modes/home_and_away.h"

void GAME_main()
{
    if (VAR_getint("SKIP_FE") && VAR_getint("SKIP_BE"))
    {
        PRINT_message("GAME_main - SKIP_FE and SKIP_BE leave nothing to do\n");
        return;
    }
    for (GAME_pass = 1; BE_exitReason != ExitReason::quit; ++GAME_pass)
    {
        PRINT_message("\n*****\n* Entering Game: %i\n*****\n", GAME_pass);
        const bool secondLeg = TM::HomeAndAway::isSecondLegDue();
        FE_enter();
        if (FE_quitRequested) // the window was closed on a result, which FE_enter() has taken over
            APP_quitGame();
        else if (secondLeg)
        {
            TM::HomeAndAway::prepareSecondLeg();
            FE_inFrontEnd = false; // no menu is shown in between
        }
        const bool quit = FE_run();
        FE_leave();
        if (quit || VAR_getint("SKIP_BE"))
            continue;
        if (!TM::matchIsReady)
        {
            BE_exitReason = ExitReason::frontEnd; // nor does the second leg of a tie begin
            continue;
        }
        BE_enter();
        BE_run();
        const bool hasResult = FLOW_hasResult(); // asked here, since the end of the match resets its state
        BE_leave();
        if (FE_quitRequested && hasResult)
            BE_exitReason = ExitReason::matchOver; // the program ends after the way back to the menus
        if (BE_exitReason == ExitReason::frontEnd && VAR_getint("SKIP_FE"))
            APP_quitGame(); // there is nothing to go back to
    }
}
