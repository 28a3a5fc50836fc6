#include "gui/screens/online/lobby_state.h"

#include "comm/lobby/connection_check.h"
#include "gui/screens/network/session.h"
#include "gui/screens/online/front_end_state.h"
#include "shell/moments.h"
#include "system/settings.h"

namespace GUI
{
namespace
{

using Comm::CommLobby;
using System::CommBuddyList;

bool s_buddyReady = false; // from the log-in on, until the player leaves the lobby

void leaveFriends()
{
    QvMessenger::Destroy();
    s_buddyReady = false;
    ++ONLINE_departures;
}

void logOutBuddies()
{
    if (CommBuddyList& buddies = CommBuddyList::Create(); buddies.state() != CommBuddyList::State::loggedOut)
        buddies.logOut();
    s_buddyReady = false;
}

[[maybe_unused]] const bool kHooks = []
{
    gOnlineSession = {leaveFriends, [] { CommLobby::Get().Disconnect(); }, logOutBuddies};
    return true;
}();

// After a match, the session logs in again by itself, and the friends follow. The messenger exists by then if
// somebody has written during the match.
void watchSession()
{
    if (s_buddyReady || !ONLINE_isInLobby())
        return;
    ONLINE_enterLobby();
    NETWORK_renewOwnData(); // the match had replaced the player's own options
}

const ShellStep kWatch(FrontEndStep::network, "online session", watchSession);

} // namespace

CommBuddyList* ONLINE_buddies()
{
    return s_buddyReady ? &CommBuddyList::Create() : nullptr;
}

std::vector<RosterUser> ONLINE_roster()
{
    std::vector<RosterUser> roster;
    CommBuddyList* const buddies = ONLINE_buddies();
    if (!buddies)
        return roster;
    for (const BuddyEntry* entry : buddies->roster())
    {
        const CommBuddyList::Kind kind = CommBuddyList::kindOf(*entry);
        roster.push_back({entry->name,
                          kind == CommBuddyList::Kind::blocked    ? RosterUser::Kind::blocked
                          : kind == CommBuddyList::Kind::isFriend ? RosterUser::Kind::isFriend
                                                                  : RosterUser::Kind::other,
                          CommBuddyList::presenceOf(*entry) == 1});
    }
    return roster;
}

bool ONLINE_isInLobby()
{
    const CommLobby& lobby = CommLobby::Get();
    return lobby.state() >= Comm::LobbyState::idle && !lobby.Persona().empty();
}

void ONLINE_enterLobby()
{
    QvMessenger::Get();
    CommBuddyList& buddies = CommBuddyList::Create();
    buddies.onChat = [](std::string_view user, std::string_view, std::string_view body)
    { QvMessenger::Get().OnChatMessage(user, body); };
    s_buddyReady = true;
    if (buddies.state() == CommBuddyList::State::loggedIn)
        return buddies.showInLobby();
    const CommLobby& lobby = CommLobby::Get();
    buddies.setProductText("VORN:1");
    // The address may belong to another lobby, which has only sent the player on to this one.
    buddies.logIn(VAR_format("COMM_LOBBY_SERVER"), CommLobby::ServerPort(), lobby.Persona(), lobby.LobbyKey(),
                  ServerKeys::ofOne(CommLobby::ServerName(), lobby.ServerKey()));
}

FeReply ONLINE_replyDone(std::string_view name, std::string_view value)
{
    FeReply reply;
    FEREPLY_addString(reply, name, value);
    FEREPLY_addInt(reply, "done", 1);
    return reply;
}

FeReply ONLINE_replyError(std::string_view textId)
{
    FeReply reply;
    FEREPLY_addString(reply, "errorCode", textId);
    return reply;
}

FeReply ONLINE_replyTimeout()
{
    FeReply reply;
    OLFE_replyTimeout(reply);
    return reply;
}

void ONLINE_addRecord(FeReply& reply, const Comm::LobbyUserRecord& record, int place)
{
    using Comm::LobbyFigure;
    const int matches = record.figure(LobbyFigure::matches), left = record.figure(LobbyFigure::disconnects);
    FEREPLY_addInt(reply, "userWins", record.figure(LobbyFigure::wins));
    FEREPLY_addInt(reply, "userDraws", record.figure(LobbyFigure::draws));
    FEREPLY_addInt(reply, "userLosses", record.figure(LobbyFigure::losses));
    FEREPLY_addInt(reply, "userDisconnectPercentage",
                   matches > 0 ? int(std::nearbyint(left * 100.0 / matches)) : 0);
    FEREPLY_addInt(reply, "userDisconnects", left);
    FEREPLY_addInt(reply, "userRank", place);
}

} // namespace GUI
