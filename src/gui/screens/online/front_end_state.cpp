#include "gui/screens/online/front_end_state.h"

#include "comm/control.h"
#include "comm/lobby/connection_check.h"
#include "gui/screens/network/session.h"
#include "input/machines.h"
#include "input/sides.h"
#include "kiv/host/player.h"
#include "save/options.h"
#include "save/profiles.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/text.h"

namespace GUI
{
namespace
{

void setOnlineMode(const FeArgs& arguments)
{
    constexpr int kUnknownMode = -1;
    constexpr std::string_view kModes[] = {"mainmenu", "playnow", "lobby", "tournament"}; // from 1
    const std::string_view mode = FEARGS_getText(arguments, "mode");
    const auto found =
        std::ranges::find_if(kModes, [&](std::string_view known)
                             { return std::ranges::equal(known, mode, {}, {}, System::lowerCase); });
    VAR_setint("IS_ONLINE_FLOW", found == std::end(kModes) ? kUnknownMode : int(found - kModes) + 1);
}

void enterLobbyFlow(const FeArgs&)
{
    for (UserProfile& profile : ProfileManager::Get().Profiles())
    {
        profile.controllerSide = UserProfile::kNoSide;
        profile.controllerPosition = UserProfile::kNoPosition;
    }
    // If the lobby was lost when a match had been arranged, the options of that match are still in force.
    NETWORK_renewOwnData();
}

void beginRequest(const FeArgs&)
{
    onlineStage = OnlineStage::idle;
}

void doNothing(const FeArgs&) {}

void leaveLobby(const FeArgs&)
{
    ExitLobby();
    onlineStage = OnlineStage::waiting;
}

template<bool logsOff>
FeReply answerLeaving(const FeArgs&)
{
    if (onlineStage != OnlineStage::waiting)
        return {};
    if (logsOff)
        ExitLobby();
    onlineStage = OnlineStage::idle;
    return FEREPLY_withInt("success", 1);
}

void leaveQuickMatch(const FeArgs&)
{
    ExitLobby();
    COMM_control(COMM_MSG_STOP);
    FE_menuMachine = 0;
}

const CommandHandler kMode("OnlineMode", setOnlineMode);
const DataHandler kIsOnline("IsOnlineFlow", [](const FeArgs&)
                            { return FEREPLY_withInt("isonlineflow", VAR_getint("IS_ONLINE_FLOW")); });
const DataHandler kEnabled("check_enable_online",
                           [](const FeArgs&) { return FEREPLY_withInt("enableOnline", 1); });
const CommandHandler kEnterLobby("Enter_58_lobby", enterLobbyFlow);
const CommandHandler kStatistics("game_ol_stats_enter", beginRequest);
const CommandHandler kScreen81("Enter_p81", beginRequest);
const CommandHandler kScreen181("Enter_p181", beginRequest);
const CommandHandler kQuickMatch("data_90_58_init", beginRequest);
const CommandHandler kRoster("data_ol_roster_init", doNothing);
const CommandHandler kQuality("game_ol_update_con_quality", doNothing);
const CommandHandler kExit("game_ol_exitlobby", leaveLobby);
const CommandHandler kLogOff("game_ol_logoff", leaveLobby);
const DataHandler kHasLeft("data_ol_exitlobby", answerLeaving<false>);
const DataHandler kHasLoggedOff("data_ol_logoff", answerLeaving<true>);
const CommandHandler kLeaveQuickMatch("logoffPlayNow", leaveQuickMatch);
const CommandHandler kFullLogOff("Logoff_p84", [](const FeArgs&) { OLFE_logoff(); });

} // namespace

void ExitLobby()
{
    gOnlineSession.destroyMessenger();
    PRINT_message("ExitLobby: Exiting LobbyAPI\n");
    gOnlineSession.disconnectLobby();
}

void OLFE_logoff()
{
    CHAT_close(); // the next player at this machine must not read it
    PRINT_message("BuddyListLogout\n");
    gOnlineSession.logOutBuddies();
    ExitLobby();
    COMM_control(COMM_MSG_STOP);
    INPUTSYS_resetsides();
    onlineStage = OnlineStage::waiting;
    VAR_setint("IS_ONLINE_FLOW", 0);
    NETWORK_bringBackOwnData();
}

int OLFE_onServerDisconnect()
{
    COMM_control(COMM_MSG_STOP);
    FE_menuMachine = INPUTSYS_thisMachine;
    OLFE_logoff();
    Options::Get().RestoreOnlineOptions();
    KivCallFunction("serverDisconnect");
    return 0;
}

void OLFE_replyTimeout(FeReply& reply)
{
    FEREPLY_addString(reply, "errorCode",
                      Comm::ConnectionCheck::hasDeviceFault() ? "Error_NetworkDeviceProblemP130"
                                                              : "Error_RequestTimeoutP146");
}

} // namespace GUI
