// What the online screens' handlers share while the player is in a lobby, beside front_end_state.h. Main
// thread only.
#pragma once

#include "comm/service/buddy_list.h"
#include "gui/screens/online/messenger.h"
#include "shell/requests/reply.h"
#include "system/timer.h"

namespace GUI
{

// An answer that takes longer counts as none.
constexpr int kOnlinePatience = 3000; // ticks

inline bool ONLINE_isPast(std::uint32_t tick)
{
    return std::int32_t(TIMER_getticks() - tick) > 0;
}

// The friends' list, while it can be used; otherwise null.
System::CommBuddyList* ONLINE_buddies();
std::vector<RosterUser> ONLINE_roster(); // empty without the list

// Grows whenever the player leaves the lobby of his own accord. Whoever has lost it has not left it.
inline int ONLINE_departures = 0;

// Whether the player is in the lobby, under a name.
bool ONLINE_isInLobby();
// Chooses the lobby that has answered last time, unless the settings name one.
void ONLINE_recallServer();
// Makes the messenger and logs in to the friends' service, if that has not been done.
void ONLINE_enterLobby();

FeReply ONLINE_replyDone(std::string_view name, std::string_view value); // with "done"
FeReply ONLINE_replyError(std::string_view textId);                      // "errorCode"
FeReply ONLINE_replyTimeout();

// Adds "userWins", "userDraws", "userLosses", "userDisconnects", "userDisconnectPercentage" and "userRank".
void ONLINE_addRecord(FeReply& reply, const Comm::LobbyUserRecord& record, int place);

} // namespace GUI
