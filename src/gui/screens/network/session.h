// This machine among others: in the room where people meet, and in the menus and the match that they share.
// Without a link, everything here answers as for a machine that is alone. Main thread only.
#pragma once

#include "gui/screens/network/chat.h"
#include "match/core/presentation.h"

#include <functional>
#include <span>
#include <string>

namespace GUI
{

// From "pc_game_online_startup" to "pc_game_online_shutdown", with all that comes between.
bool NETWORK_isOpen();
std::string NETWORK_ownName();
std::string NETWORK_shownName();                    // under which the others know this machine
void NETWORK_setShownName(const std::string& name); // empty until the host has told it
bool NETWORK_isNameKnown();
// Every new profile is called alike, so who comes later with the same name gets a number.
void NETWORK_numberNames(std::span<std::string> names);
// All machines play by the same options and squads. The player's own ones come back afterwards, and so do the
// teams that he is offered for a friendly match.
void NETWORK_keepOwnData();
void NETWORK_bringBackOwnData();
void NETWORK_renewOwnData(); // both, for whoever comes back from a match and may play another one

void NETWORK_enterRoom();                                     // as a guest who is linked to its host
void NETWORK_noteOther(int machine, const std::string& name); // in the same room

// The menus and the match that all machines play together.
bool NETWORK_isGameShared();
// Whether the match is reported to a lobby's ranking or to a league: whoever leaves it gives it up.
bool NETWORK_isReported();
std::string NETWORK_nameOf(int machine);
std::string NETWORK_returnScreen(); // the one that follows the present room or game, or has followed the last
// All machines call it once they are connected. From the next frame on their menus are the same, and begin
// with the choice of sides. Afterwards the given screen follows. Returns false if somebody is missing.
bool PCNET_startGame(std::string_view returnScreen = "network/games");
// Ends the link, and this machine is alone again. Over a match, that waits until the match is left.
void NETWORK_leaveGame();

// What people decide over a match is one machine's turn: a pause is that of whoever pressed, and in a break
// the home side's is followed by the away side's.
void NETWORK_openMatchMenu(MatchScreen screen);
bool NETWORK_passTurn(MatchScreen screen); // false if the last one is over

// Why the last game ended; empty if it was played to its end.
void NETWORK_noteLoss(); // of the link that was lost last
void NETWORK_setEnd(const std::string& sentence);

// Shows a line in the open chat. Lines that are typed there go to the other machines, or else to this
// function.
void CHAT_show(ChatLine line);
inline std::function<void(const std::string&)> gSendChatElsewhere;
void CHAT_close();

} // namespace GUI
