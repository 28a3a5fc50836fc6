// What the screens of online play share: the stage of the present request, and the ways to leave. Main thread
// only.
#pragma once

#include "shell/requests/reply.h"

namespace GUI
{

enum class OnlineStage
{
    idle,
    waiting,
    // Of the way to an opponent only
    resolved,
    linked,
    ready
};
inline OnlineStage onlineStage = OnlineStage::idle;

// What else an online session holds. Whoever keeps it fills these in.
struct OnlineSessionHooks
{
    void (*destroyMessenger)() = [] {};
    void (*disconnectLobby)() = [] {};
    void (*logOutBuddies)() = [] {};
};
inline OnlineSessionHooks gOnlineSession;

void ExitLobby();
void OLFE_logoff(); // leaves the lobby, friends and any other machine
// The server or the last other machine is lost: ends everything and tells the movies.
int OLFE_onServerDisconnect();
void OLFE_forgetDisconnect(); // whoever ends the link himself has lost nobody
// From now on a lost machine has that effect, ten frames later, and the movies go on with this screen.
void OLFE_registerDisconnect(std::string_view returnScreen);
void OLFE_replyTimeout(FeReply& reply); // adds "errorCode"

} // namespace GUI
