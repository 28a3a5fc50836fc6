// The handlers for the menus over a match between machines. Only one machine at a time drives these menus;
// the others look on. Without a link this machine does.

#include "gui/screens/match/match_menu.h"
#include "input/machines.h"
#include "input/sides.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/flow/online.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

void leaveOnlineMatch(const char* reason = "")
{
    if (!FE_matchMenu.isOpen)
        return;
    PRINT_message("%s", reason);
    FE_closePauseMenu();
}

void takeOverMenus(const FeArgs&)
{
    if (!FE_matchMenu.isOpen)
        return;
    MATCH_hooks.link.stop();
    FE_menuMachine = INPUTSYS_thisMachine;
    match().flow.online.screenFrames = 0;
    MATCH_hooks.link.endPause();
}

FeReply answerTimeLeft(const FeArgs&)
{
    return FEREPLY_withInt("timer_value", FE_inFrontEnd ? 0 : FLOW_getOnlineMessageSeconds());
}

FeReply answerQuitter(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addInt(reply, "online_mode", VAR_getint("IS_ONLINE_FLOW"));
    FEREPLY_addBool(reply, "online_quit_local", FE_menuMachine == INPUTSYS_thisMachine);
    return reply;
}

// Users of the other side see nothing of a pause's menu.
FeReply answerPauses(const FeArgs&)
{
    const MatchMenuState& menu = FE_matchMenu;
    const InputSide side = INPUTSYS_getcommonside(INPUTSYS_thisMachine);
    FeReply reply;
    FEREPLY_addBool(reply, "PKShootout", menu.isOpen && menu.kind == MatchScreen::shootoutOrder);
    FEREPLY_addBool(reply, "Onlineplay", FLOW_isOnline());
    FEREPLY_addInt(reply, "Pause_remain", menu.allowedPauses - menu.pauses);
    FEREPLY_addInt(reply, "Pause_total", menu.allowedPauses);
    const bool isOwn = side == InputSide::none || FE_menuMachine == INPUTSYS_thisMachine ||
                       VAR_getint("ONLINE_ALWAYS_SHOW_PAUSE");
    FEREPLY_addBool(reply, "Pause_visible", isOwn);
    if (!isOwn)
        FEREPLY_addBool(reply, "Pause_Sync_Test", VAR_getint("ONLINE_PAUSE_SYNC_TEST") != 0);
    return reply;
}

const CommandHandler kForfeit("game_forfeit_yes", [](const FeArgs&) { leaveOnlineMatch(); });
const CommandHandler kLeave("game_forfeit_no", [](const FeArgs&) { leaveOnlineMatch(); });
const CommandHandler kOutOfSync("game_oos", [](const FeArgs&) { leaveOnlineMatch("exiting on oos\n"); });
const CommandHandler kDisconnect("game_disconnect",
                                 [](const FeArgs&) { leaveOnlineMatch("exiting on disconnect\n"); });
const CommandHandler kOtherQuit("game_other_quit", takeOverMenus);
const DataHandler kControlMachine("data_get_control_machine",
                                  [](const FeArgs&) { return FEREPLY_withInt("id", FE_menuMachine); });
const DataHandler kMachineSide("get_machine_side", [](const FeArgs&)
                               { return FEREPLY_withInt("machineSide", INPUTSYS_thisMachine); });
const DataHandler kTimeLeft("data_timer_online", answerTimeLeft);
const DataHandler kQuitter("data_quit_online", answerQuitter);
const DataHandler kPauses("data_pause_online", answerPauses);

} // namespace
