// The way of an invited player into his match (match_making.h), and from there to the report. Nothing here
// waits: the menus go on meanwhile.

#include "comm/control.h"
#include "comm/front_end_link.h"
#include "comm/linked_game.h"
#include "comm/lobby/session.h"
#include "comm/service/peer_address.h"
#include "db/select.h"
#include "file/files.h"
#include "gui/screens/network/session.h"
#include "gui/screens/online/lobby_state.h"
#include "gui/screens/online/match_making.h"
#include "input/machines.h"
#include "input/sides.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/text.h"
#include "system/timer.h"

namespace GUI
{
namespace
{

constexpr int kPatience = 60 * TIMER_getfrequency(); // for the other player

// Connects to the other player, frame by frame.
class MatchMaking
{
public:
    enum class Outcome
    {
        pending,
        linked,
        failed
    };
    Outcome update();

private:
    void connect();

    std::optional<NetHostLookup> m_lobby;
    std::optional<AddressSession> m_search;
    bool m_isConnecting = false;
    std::uint32_t m_deadline = TIMER_getticks() + std::uint32_t(2 * kPatience);
};
std::optional<MatchMaking> s_matchMaking;
int s_reportedScore = -1;
std::string s_result; // once the match is decided

// Whether the database has both teams.
bool areTeamsKnown()
{
    bool known = true;
    for (const std::int32_t team : {MM_record.teamId, MM_record.opponentTeamId})
        if (DB::Select("teams", DB::Condition("teamid", team)).Count() == 0)
        {
            FEB_write("unknown team " + std::to_string(team));
            known = false;
        }
    return known;
}

// The menus of both machines need the same teams, also if the invitations differ.
bool agreeOnTeams()
{
    MatchMakingRecord& record = MM_record;
    std::int32_t host = record.hostTeam(), guest = record.guestTeam();
    if (!FECOMM_exchangeValue(host) || !FECOMM_exchangeValue(guest))
        return false;
    record.teamId = record.isHost ? host : guest;
    record.opponentTeamId = record.isHost ? guest : host;
    return areTeamsKnown();
}

void MatchMaking::connect()
{
    const MatchMakingRecord& record = MM_record;
    std::string address = record.peerAddress;
    const bool met = m_search && m_search->poll() == AddressSession::State::found;
    if (met)
        address = NetAddrText(m_search->peer().host) + ':' + std::to_string(m_search->peer().port);
    m_search.reset(); // the match needs the port
    PRINT_message("MM_connect: isHost %d\nMM_connect: localName %s\nMM_connect: peerAddress %s\n",
                  record.isHost, record.localUserName.c_str(), address.c_str());
    COMM_setMachineName(System::VornString::toWide(record.localUserName));
    COMM_control(COMM_MSG_SETMODE, nullptr, int(Comm::Mode::peers));
    COMM_control(COMM_MSG_START);
    if (met)
        FECOMM_matchKey = record.LKey;
    COMM_setRemoteAddress(address);
    COMM_control(COMM_MSG_SETCREATOR, nullptr, record.isHost);
    COMMNETW_ConnectIP();
    m_isConnecting = true;
}

MatchMaking::Outcome MatchMaking::update()
{
    if (ONLINE_isPast(m_deadline))
        return Outcome::failed;
    if (m_isConnecting)
    {
        if (!COMM_control(COMM_MSG_POLL))
            return Outcome::pending;
        MM_applyMatchOptions(); // the guest plays by the host's
        if (PCNET_startGame("main/modes") && agreeOnTeams())
            return Outcome::linked;
        NETWORK_leaveGame(); // or the host's settings would stay in force
        return Outcome::failed;
    }
    ONLINE_recallServer();
    const std::string lobby = VAR_format("COMM_LOBBY_SERVER");
    if (MM_record.LKey.empty() || lobby.empty())
    {
        if (MM_record.peerAddress.empty() && !MM_record.isHost)
            return Outcome::failed;
        connect();
        return Outcome::pending;
    }
    if (!m_lobby)
        m_lobby.emplace(lobby);
    if (m_lobby->status() == NetHostLookup::Status::pending)
        return Outcome::pending;
    if (!m_search)
        m_search.emplace(SocketAddress{m_lobby->address(), Comm::CommLobby::ServerPort()}, MM_record.LKey,
                         SysComm::kPort);
    if (m_search->poll() != AddressSession::State::pending)
        connect();
    return Outcome::pending;
}

void bringBackOwnChoices()
{
    NETWORK_bringBackOwnData();
    for (const char* const option : {"OPTIONS/QVSO_GAME_TYPE", "OPTIONS/HALF_LENGTH_RANKED"})
        VAR_unset(option); // which only agreed matches have
}

void fail()
{
    s_matchMaking.reset();
    MM_status = MatchMakingStatus::nothing;
    COMM_control(COMM_MSG_STOP);
    bringBackOwnChoices();
    VAR_setint("QVSO_FAILED", 1);
}

// The match is over, or the link has ended before it.
void forgetAgreedMatch()
{
    MM_status = MatchMakingStatus::nothing;
    VAR_setint("QVSO_MODE", 0);
    VAR_setint("IS_ONLINE_FLOW", 0);
    bringBackOwnChoices();
}

void begin();

void updateMatchMaking()
{
    static bool s_hasLaunched = false;
    if (!std::exchange(s_hasLaunched, true) && VAR_getint("LAUNCH_QVSO"))
        begin();
    if (MM_status == MatchMakingStatus::linked && !COMM_isInLinkedGame())
        forgetAgreedMatch();
    if (!s_matchMaking)
        return;
    switch (s_matchMaking->update())
    {
    case MatchMaking::Outcome::pending:
        return;
    case MatchMaking::Outcome::failed:
        return fail();
    case MatchMaking::Outcome::linked:
        break;
    }
    s_matchMaking.reset();
    MM_status = MatchMakingStatus::linked;
    INPUTSYS_resetsides();
    INPUTSYS_assignside(0, InputSide::home, 0);
    INPUTSYS_assignside(1, InputSide::away, 0);
    VAR_setint("QVSO_MODE", 1);
    s_reportedScore = -1;
    s_result.clear();
    COMM_get().forgetBrokenLink();
}

// ---- The match

void reportScore()
{
    if (MM_status != MatchMakingStatus::linked)
        return;
    MM_noteSides();
    const auto& teams = match().statistics.teams;
    constexpr int kMostGoals = 100;
    const int score =
        (match().state.clock.period * kMostGoals + teams[0].goals) * kMostGoals + teams[1].goals;
    if (std::exchange(s_reportedScore, score) != score)
        MM_sendTieMode();
    // What counts is how the match stood when it ended for both, or when one was gone.
    const std::optional<int> quitter = COMM_get().whoBrokeLink();
    if (s_result.empty() && (quitter || match().state.clock.flags & kClockResultFinal))
        s_result = MM_resultText(quitter);
}

// Who has left a match that was not decided: the other player, or else the one who sits here. If the machines
// have come to play different matches, nobody has.
std::optional<int> findQuitter()
{
    if (COMM_get().isOutOfSync())
        return {};
    return COMM_get().whoBrokeLink().value_or(INPUTSYS_thisMachine);
}

void reportResult()
{
    if (MM_status != MatchMakingStatus::linked)
        return;
    FEB_write(s_result.empty() ? MM_resultText(findQuitter()) : s_result);
    VAR_setint("QVSO_MODE", 0);
}

// ---- Requests

void begin()
{
    const bool launched = FILE_exists(FEB_invitationPath()) && FEB_run() && areTeamsKnown();
    if (launched)
    {
        NETWORK_keepOwnData();
        s_matchMaking.emplace();
    }
    VAR_setint("QVSO_FAILED", !launched);
}

FeReply launch(const FeArgs&)
{
    begin();
    FeReply reply;
    FEREPLY_addString(reply, "QVSO", s_matchMaking ? "true" : "false");
    return reply;
}

// Both sides of the agreed match, the host's first. No league is known for them.
FeReply answerTeams(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addInt(reply, "homeLeagueId", 0);
    FEREPLY_addInt(reply, "homeTeamId", MM_record.hostTeam());
    FEREPLY_addInt(reply, "awayLeagueId", 0);
    FEREPLY_addInt(reply, "awayTeamId", MM_record.guestTeam());
    return reply;
}

// Whether there is an invitation, and whether the game is looking for the other player.
FeReply answerInvitation(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addBool(reply, "isInvited", FILE_exists(FEB_invitationPath()));
    FEREPLY_addBool(reply, "isMeeting", s_matchMaking.has_value());
    return reply;
}

void giveUp(const FeArgs&)
{
    if (!s_matchMaking)
        return;
    fail();
    VAR_setint("QVSO_FAILED", 0);
}

const DataHandler kLaunch("launch_qvso", launch);
const DataHandler kHasFailed("check_QVSO_failed", [](const FeArgs&)
                             { return FEREPLY_withInt("qvso_failed", VAR_getint("QVSO_FAILED")); });
const CommandHandler kClearFailed("clear_QVSO_failed", [](const FeArgs&) { VAR_setint("QVSO_FAILED", 0); });
const DataHandler kIsAgreed("qvso_mode",
                            [](const FeArgs&) { return FeReply(VAR_getint("QVSO_MODE") ? "1" : "0"); });
const DataHandler kAgreedTeams("data_qvso_team_league", answerTeams);
const DataHandler kInvitation("data_invitation", answerInvitation);
const CommandHandler kGiveUp("game_invitation_cancel", giveUp);
const ShellStep kMeet(FrontEndStep::network, "invitation", updateMatchMaking);
const ShellStep kScore(MatchStep::link, "invitation", reportScore);
const ShellStep kResult(MatchEnd::poses, "invitation", reportResult);

} // namespace
} // namespace GUI
