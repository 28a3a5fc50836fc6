// The search for any opponent, and the way from an arranged match to the menus that both players share.

#include "comm/control.h"
#include "comm/front_end_link.h"
#include "comm/linked_game.h"
#include "comm/lobby/lobby_match.h"
#include "comm/lobby/opponent_search.h"
#include "db/select.h"
#include "gui/screens/network/session.h"
#include "gui/screens/online/front_end_state.h"
#include "gui/screens/online/lobby_state.h"
#include "input/sides.h"
#include "save/profiles.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/text.h"
#include "system/timer.h"

namespace GUI
{
namespace
{

using namespace Comm;

constexpr int kHost = 0, kGuest = 1;   // machines
constexpr int kConnectPatience = 3000; // ticks

// With this setting at 1, both status requests report success at once, without a search or a link.
bool isTrial()
{
    return VAR_getint("COMM_QUICKMATCH_CHEAT") == 1;
}

// ---- Any opponent

std::uint32_t s_quickMatchDeadline = 0;

// What two strangers play.
void setQuickMatchOptions()
{
    constexpr LobbyMatchOptions kQuickMatch{.values = {1, 6, 2, 1, 1, 1, 1, 1}, .tournament = {}};
    kQuickMatch.applyToGame();
}

// The menu asks repeatedly and each call takes one step. An empty reply means that the search goes
// on; 1 stands for an arranged match, 0 for patience at its end and 2 for a search that could not
// be started.
FeReply answerQuickMatch(const FeArgs&)
{
    constexpr const char* kStatus = "status_90_58";
    CommLobby& lobby = CommLobby::Get();
    if (isTrial())
        return FEREPLY_withInt(kStatus, 1);
    if (onlineStage == OnlineStage::idle)
    {
        const bool searches = lobby.StartQuickMatch();
        s_quickMatchDeadline = TIMER_getticks() + kOnlinePatience;
        onlineStage = OnlineStage::waiting;
        return searches ? FeReply() : FEREPLY_withInt(kStatus, 2);
    }
    // Looked at before the deadline, so that a match arranged at the last moment still counts. The
    // stage returns to idle because answerLink shares it and begins its own work only from there.
    if (lobby.GetQuickMatchState() == QuickMatchResult::matchArranged)
    {
        setQuickMatchOptions();
        onlineStage = OnlineStage::idle;
        return FEREPLY_withInt(kStatus, 1);
    }
    if (!ONLINE_isPast(s_quickMatchDeadline))
        return {};
    lobby.CancelQuickMatch();
    onlineStage = OnlineStage::idle;
    return FEREPLY_withInt(kStatus, 0);
}

void cancelQuickMatch(const FeArgs&)
{
    if (onlineStage == OnlineStage::waiting)
        CommLobby::Get().CancelQuickMatch();
    onlineStage = OnlineStage::idle;
}

// ---- The link

std::optional<OpponentSearch> s_search;
std::uint32_t s_connectDeadline = 0;

struct SupportedTeam
{
    std::int32_t league = 0, team = 0;
};
std::array<SupportedTeam, 2> s_supported; // by the players of both machines
std::string s_hostLanguage;

// What both players prefer. Returns false if the link breaks.
bool exchangePreferences()
{
    const UserProfile* const profile = ProfileManager::Get().Current();
    // Both machines must run through this loop in the same order, the host's values first, or
    // their exchanges would not match. Each entry starts with this machine's own preference, which
    // is what gets sent when its turn comes.
    for (const int machine : {kHost, kGuest})
    {
        SupportedTeam& team = s_supported[machine];
        team = profile ? SupportedTeam{profile->supportedLeague, profile->supportedTeam} : SupportedTeam();
        const InfoSender sender = machine == kHost ? InfoSender::host : InfoSender::guest;
        if (!FECOMM_exchangeValue(team.league, sender) || !FECOMM_exchangeValue(team.team, sender))
            return false;
        // The sender's database may hold teams that this one lacks. The league is dropped together
        // with the team, so that the pair never names half a preference.
        if (DB::Select("teams", DB::Condition("teamid", team.team)).Count() == 0)
            team = {}; // it comes from another machine
    }
    // The block has a fixed size on both machines. The text is cut to 15 bytes, so at least one
    // zero follows it: three letters are sent with 13 zeros behind them.
    constexpr std::size_t kLanguageSize = 16;
    const std::string language = VAR_format("OPTIONS/TEXT_LANGUAGE").substr(0, kLanguageSize - 1);
    const auto bytes = std::as_bytes(std::span(language));
    std::vector<std::byte> block(bytes.begin(), bytes.end());
    block.resize(kLanguageSize);
    if (!FECOMM_exchangeInfo(block))
        return false;
    // The inner string puts its own terminator behind the 16 bytes, so c_str() ends there even if
    // a received block contains no zero.
    s_hostLanguage = std::string(reinterpret_cast<const char*>(block.data()), block.size()).c_str();
    return true;
}

// The host plays at home, each with the controller that he has used last.
bool seatPlayers(int controller)
{
    INPUTSYS_resetsides();
    for (const int machine : {kHost, kGuest})
    {
        std::int32_t pad = controller;
        if (!FECOMM_exchangeValue(pad, machine == kHost ? InfoSender::host : InfoSender::guest))
            return false;
        // The number may come from the other machine, so it is brought into the range of pads
        // before it is used: -1 becomes 0.
        pad = std::clamp(pad, 0, kPadsOfMachine - 1);
        INPUTSYS_assignside(machine, machine == kHost ? InputSide::home : InputSide::away, pad);
    }
    return true;
}

// With "lostOpponent", his name, if he has gone.
FeReply failToLink(bool isOpponentGone = false)
{
    PRINT_message("data_93_58_status: Connection failure\n");
    // Serves failures at any stage, so some of what is stopped here may never have begun;
    // resetting an empty search does nothing. Afterwards the stage is idle and the next request
    // can start afresh.
    s_search.reset();
    COMM_control(COMM_MSG_STOP);
    NETWORK_renewOwnData(); // the match's options are in force since it was arranged
    CommLobby& lobby = CommLobby::Get();
    lobby.LeaveMatchOffer();
    onlineStage = OnlineStage::idle;
    FeReply reply = FEREPLY_withInt("status_93_58", 0);
    if (isOpponentGone)
        FEREPLY_addString(reply, "lostOpponent", lobby.Match().opponent());
    return reply;
}

// Sees when the opponent calls the match off or leaves the lobby before the link stands, so that nobody waits
// for the end of all patience. Whoever plays in another room is not on the list; his absence tells nothing.
class OpponentWatch
{
public:
    void begin(CommLobby& lobby)
    {
        // If he is not on the list at the start, isGone never judges him by his absence, only by a
        // match called off.
        m_wasHere = isHere(lobby);
        m_goneSince.reset();
    }
    bool isGone(CommLobby& lobby)
    {
        // He leaves the lobby as soon as the link stands for him, which may be a moment earlier than here.
        constexpr std::uint32_t kPatience = 5 * TIMER_getfrequency();
        if (lobby.Match().isCalledOff)
            return true;
        // Each sighting starts the patience anew. If he is missing from second 0, back at 4 and
        // missing again from 6, he counts as gone after second 11, not after 5.
        if (!m_wasHere || isHere(lobby))
            m_goneSince.reset();
        else if (!m_goneSince)
            m_goneSince = TIMER_getticks();
        return m_goneSince && ONLINE_isPast(*m_goneSince + kPatience);
    }

private:
    static bool isHere(CommLobby& lobby) { return lobby.FindUser(lobby.Match().opponent()) >= 0; }

    bool m_wasHere = false;
    std::optional<std::uint32_t> m_goneSince;
};
OpponentWatch s_watch;

FeReply finishLink(int controller)
{
    PRINT_message("data_93_58_status: Exiting lobby\n");
    if (System::CommBuddyList* const buddies = ONLINE_buddies())
        buddies->showInMatch();
    ExitLobby();
    // Clears what an earlier link has left behind, so that whoBrokeLink below speaks of this one.
    COMM_get().forgetBrokenLink();
    // The order matters: the two exchanges need the started game, and both machines must make them
    // in the same sequence. The first failure skips the rest.
    if (!PCNET_startGame("online/lobby") || !seatPlayers(controller) || !exchangePreferences())
    {
        // Asked before this machine leaves the game itself, so that the answer concerns the
        // failure and not its own departure.
        const bool isOpponentGone = COMM_get().whoBrokeLink().has_value();
        NETWORK_leaveGame();
        return failToLink(isOpponentGone);
    }
    LOBBYMATCH_begin();
    PRINT_message("data_93_58_status: Connection sucess\n");
    onlineStage = OnlineStage::idle;
    return FEREPLY_withInt("status_93_58", 1);
}

FeReply answerLink(const FeArgs& arguments)
{
    CommLobby& lobby = CommLobby::Get();
    if (isTrial())
        return FEREPLY_withInt("status_93_58", 1);
    // Each request moves the link on by at most one stage: idle starts the search for the
    // opponent's address, waiting polls it, resolved connects, and linked waits until the
    // connection stands. An empty reply asks the menu to come again.
    switch (onlineStage)
    {
    case OnlineStage::idle:
        if (lobby.Match().opponent().empty() || !ONLINE_isInLobby())
            return FEREPLY_withInt("status_93_58", 0);
        COMM_control(COMM_MSG_SETMODE, nullptr, int(Mode::peers));
        COMM_control(COMM_MSG_START);
        COMM_setMachineName(System::VornString::toWide(lobby.Persona()));
        s_search.emplace(lobby);
        s_watch.begin(lobby);
        onlineStage = OnlineStage::waiting;
        return {};
    case OnlineStage::waiting:
        if (s_watch.isGone(lobby))
            return failToLink(true);
        if (s_search && !s_search->poll())
            return {};
        s_search.reset();
        onlineStage = OnlineStage::resolved;
        return {};
    case OnlineStage::resolved:
        // Who creates the game was settled with the match in the lobby, and has to be set before
        // connecting.
        COMM_control(COMM_MSG_SETCREATOR, nullptr, lobby.Match().hosts);
        COMMNETW_ConnectIP();
        // This patience starts with the connection, so a slow search before it costs nothing.
        s_connectDeadline = TIMER_getticks() + kConnectPatience;
        onlineStage = OnlineStage::linked;
        return {};
    default:
        // Comes before the watch: an opponent whose link stands leaves the lobby, and that must
        // not be taken for a departure once the link stands here too. The controller is read only
        // now, so every request has to carry it.
        if (COMM_control(COMM_MSG_POLL))
            return finishLink(FEARGS_getInt(arguments, "controller"));
        if (s_watch.isGone(lobby))
            return failToLink(true);
        return ONLINE_isPast(s_connectDeadline) ? failToLink() : FeReply();
    }
}

void cancelLink(const FeArgs&)
{
    CommLobby::Get().CallOffMatch();
    // After a finished link the stage is idle and the lobby has been left, so a late cancel does
    // not stop the connection that the match now uses.
    if (onlineStage != OnlineStage::idle || ONLINE_isInLobby()) // he may press before the search has begun
        failToLink();
}

FeReply answerSupportedTeams(const FeArgs&)
{
    // True only if the two have exchanged sides completely; then the guest's team is reported as
    // home. If both have chosen the same side, the host still counts as home.
    const bool swapped =
        INPUTSYS_getcommonside(kHost) == InputSide::away && INPUTSYS_getcommonside(kGuest) == InputSide::home;
    const SupportedTeam &home = s_supported[swapped ? kGuest : kHost],
                        &away = s_supported[swapped ? kHost : kGuest];
    FeReply reply;
    FEREPLY_addInt(reply, "homeSupportedLeagueId", home.league);
    FEREPLY_addInt(reply, "homeSupportedTeamId", home.team);
    FEREPLY_addInt(reply, "awaySupportedLeagueId", away.league);
    FEREPLY_addInt(reply, "awaySupportedTeamId", away.team);
    return reply;
}

const DataHandler kQuickMatch("data_90_58_status", answerQuickMatch);
const CommandHandler kCancel("data_90_58_cancel", cancelQuickMatch);
const DataHandler kLink("data_93_58_status", answerLink);
const CommandHandler kCancelLink("game_ol_link_cancel", cancelLink);
// Has something to tell only after answerLink has succeeded, since exchangePreferences fills the
// teams there.
const DataHandler kSupported("data_get_online_supported_teams", answerSupportedTeams);

} // namespace
} // namespace GUI
