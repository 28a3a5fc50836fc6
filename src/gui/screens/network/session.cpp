// The session in the local network, from the list of games to its end, and the link to a machine whose
// address somebody types.

#include "gui/screens/network/session.h"

#include "comm/control.h"
#include "comm/lan_game.h"
#include "comm/linked_game.h"
#include "comm/net/address.h"
#include "comm/waiting_notice.h"
#include "db/database.h"
#include "db/texts.h"
#include "gui/screens/online/front_end_state.h"
#include "gui/team_sheet/team_info.h"
#include "save/options.h"
#include "save/squads.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"
#include "system/text.h"
#include "system/timer.h"

namespace GUI
{
namespace
{

struct Session
{
    bool isOpen = false;
    std::string ownName, shownName;
    int onlineMode = 0; // the movies' own
    std::uint32_t connectDeadline = 0;
    std::optional<std::uint32_t> linkedSince; // ticks
};
Session s_session;

void startLink()
{
    COMM_control(COMM_MSG_STOP);
    COMM_control(COMM_MSG_SETMODE, nullptr, int(Comm::Mode::clientServer));
    COMM_control(COMM_MSG_START);
}

void openSession(const FeArgs&)
{
    LANGAME_setMachineName(s_session.ownName);
    constexpr std::size_t kLongestName = 25;
    COMM_setMachineName(System::VornString::toWide(s_session.ownName).substr(0, kLongestName));
    startLink();
    if (s_session.isOpen) // back from a game, for which the host may have changed the match's rules
        Options::Get().RestoreOnlineOptions();
    NETWORK_keepOwnData();
    s_session.isOpen = true;
}

void closeSession(const FeArgs&)
{
    if (!std::exchange(s_session.isOpen, false))
        return;
    COMM_control(COMM_MSG_STOP);
    LANGAME_withdraw();
    NETWORK_bringBackOwnData();
}

// ---- Two machines that know each other's address

void connectTo(bool isHost, std::string_view address)
{
    if (!s_session.isOpen)
        return;
    s_session.linkedSince.reset();
    startLink();
    if (!isHost && !NetAddrFromText(address))
    {
        s_session.connectDeadline = TIMER_getticks(); // nobody can answer there
        onlineStage = OnlineStage::waiting;
        return;
    }
    COMM_get().links().expectSeveral(false);
    COMM_control(COMM_MSG_SETCREATOR, nullptr, isHost);
    COMM_setRemoteAddress(address);
    COMMNETW_ConnectIP();
    onlineStage = OnlineStage::idle;
}

void stopConnecting(const FeArgs&)
{
    COMM_control(COMM_MSG_STOP);
}

// Returns false if the machines can't play together. The screen then shows why.
bool startGame()
{
    if (PCNET_startGame())
        return true;
    NETWORK_setEnd(COMM_takeMessage());
    return false;
}

FeReply answerHost(const FeArgs&)
{
    if (!s_session.isOpen || !COMM_control(COMM_MSG_POLL))
        return {};
    return FEREPLY_withInt("status_pc_host", startGame());
}

// The host waits for this guest, or it is in a room and soon tells who is there.
FeReply followHost()
{
    constexpr int kIsRoom = 2;
    constexpr TextId kOtherVersion{90001901};
    constexpr std::uint32_t kPatience = 2 * TIMER_getfrequency();
    if (!s_session.linkedSince)
        s_session.linkedSince = TIMER_getticks();
    switch (LANGAME_hearRoom())
    {
    case LanRoom::open:
        NETWORK_enterRoom();
        return FEREPLY_withInt("status_pc_connect", kIsRoom);
    case LanRoom::otherVersion: // must have left before the host starts
        COMM_control(COMM_MSG_STOP);
        NETWORK_setEnd(DB::GetLocalizedText(kOtherVersion));
        return FEREPLY_withInt("status_pc_connect", 0);
    case LanRoom::unknown:
        break;
    }
    return TIMER_getticks() - *s_session.linkedSince < kPatience
               ? FeReply()
               : FEREPLY_withInt("status_pc_connect", startGame());
}

FeReply answerConnect(const FeArgs&)
{
    constexpr std::uint32_t kPatience = 60 * TIMER_getfrequency();
    if (!s_session.isOpen)
        return {};
    if (onlineStage == OnlineStage::idle)
    {
        s_session.connectDeadline = TIMER_getticks() + kPatience;
        onlineStage = OnlineStage::waiting;
        return {};
    }
    if (COMM_control(COMM_MSG_POLL))
        return followHost();
    if (COMM_get().isTurnedAway())
    {
        constexpr TextId kNoPlace{90001616};
        NETWORK_setEnd(DB::GetLocalizedText(kNoPlace));
        return FEREPLY_withInt("status_pc_connect", 0);
    }
    const bool isOver = std::int32_t(TIMER_getticks() - s_session.connectDeadline) > 0;
    return isOver ? FEREPLY_withInt("status_pc_connect", 0) : FeReply();
}

FeReply answerAddress(const FeArgs&)
{
    FeReply reply;
    if (s_session.isOpen)
        FEREPLY_addString(reply, "pc_ip_address", COMM_getLocalAddress());
    return reply;
}

const CommandHandler kName("pc_game_machine_name", [](const FeArgs& arguments)
                           { s_session.ownName = FEARGS_getText(arguments, "pc_machine_name"); });
const CommandHandler kMode("pc_game_online_mode", [](const FeArgs& arguments)
                           { s_session.onlineMode = FEARGS_getInt(arguments, "pc_online_mode"); });
const DataHandler kModeNow("pc_data_online_mode", [](const FeArgs&)
                           { return FEREPLY_withInt("pc_online_mode", s_session.onlineMode); });
const CommandHandler kOpen("pc_game_online_startup", openSession);
const CommandHandler kClose("pc_game_online_shutdown", closeSession);
const DataHandler kAddress("pc_data_ip_address", answerAddress);
const CommandHandler kHost("pc_game_host", [](const FeArgs&) { connectTo(true, ""); });
const CommandHandler kConnect("pc_game_connect", [](const FeArgs& arguments)
                              { connectTo(false, FEARGS_getText(arguments, "pc_ip_address")); });
const CommandHandler kStopHosting("pc_game_host_cancel", stopConnecting);
const CommandHandler kStopConnecting("pc_game_connect_cancel", stopConnecting);
const DataHandler kHosting("pc_data_host", answerHost);
const DataHandler kConnecting("pc_data_connect", answerConnect);

} // namespace

bool NETWORK_isOpen()
{
    return s_session.isOpen;
}

std::string NETWORK_ownName()
{
    return s_session.ownName;
}

void NETWORK_setShownName(const std::string& name)
{
    s_session.shownName = name;
}

bool NETWORK_isNameKnown()
{
    return !s_session.shownName.empty();
}

std::string NETWORK_shownName()
{
    return s_session.shownName.empty() ? s_session.ownName : s_session.shownName;
}

void NETWORK_numberNames(std::span<std::string> names)
{
    for (std::size_t i = 1; i < names.size(); ++i)
    {
        const std::string name = names[i];
        const auto isTaken = [&] { return std::ranges::count(names.first(i), names[i]) > 0; };
        for (int number = 2; !name.empty() && isTaken(); ++number)
            names[i] = name + " (" + std::to_string(number) + ")";
    }
}

namespace
{

// The teams that the player has chosen last for a friendly match, which offers them again
constexpr std::array<const char*, 2> kTeams = {"HOME_TEAM", "AWAY_TEAM"};
std::optional<std::array<std::optional<int>, kTeams.size()>> s_ownTeams; // while others are in force

void keepOwnTeams()
{
    if (s_ownTeams)
        return;
    s_ownTeams.emplace();
    for (std::size_t side = 0; side < kTeams.size(); ++side)
        if (VAR_exists(kTeams[side]))
            (*s_ownTeams)[side] = VAR_getint(kTeams[side]);
}

void bringBackOwnTeams()
{
    if (!s_ownTeams)
        return;
    const auto teams = *std::exchange(s_ownTeams, std::nullopt);
    for (std::size_t side = 0; side < kTeams.size(); ++side)
        if (teams[side])
            VAR_setint(kTeams[side], *teams[side]);
        else
            VAR_unset(kTeams[side]);
}

} // namespace

// What was changed for one match alone is undone before the squads are exchanged: it belongs to those in
// force.
void NETWORK_keepOwnData()
{
    FE_restoreTeams();
    keepOwnTeams();
    Options::Get().SaveOnlineOptions();
    Quor::KeepSquads();
    DB::ResetAllTables();
}

void NETWORK_bringBackOwnData()
{
    FE_restoreTeams();
    bringBackOwnTeams();
    Options::Get().RestoreOnlineOptions();
    Quor::BringBackSquads();
}

void NETWORK_renewOwnData()
{
    NETWORK_bringBackOwnData();
    NETWORK_keepOwnData();
}

} // namespace GUI
