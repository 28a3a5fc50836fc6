// The checks of lab lobby. Each starts the real service.
#pragma once

namespace Lab
{

// The brief form takes a few seconds and judges no times.
bool runLobbyChecks(bool brief);

// What runLobbyChecks() calls. Each returns whether all went well, and prints what did not.
bool checkLobbyMessages(bool brief);      // each message is as it was written out by hand
bool checkLobbyRooms(bool brief);         // rooms open and close as people come and go
bool checkLobbyAccounts(bool brief);      // accounts survive the death of the service
bool checkLobbySecrets(bool brief);       // passwords stand nowhere
bool checkLobbyLimits(bool brief);        // one who breaks a limit disturbs nobody
bool checkLobbyBadInput(bool brief);      // nonsense ends its connection at most
bool checkLobbyOwner(bool brief);         // the owner's commands work while the service runs
bool checkLobbyKey(bool brief);           // a client tells nothing to a service with another key
bool checkLobbyRanking(bool brief);       // players get what their matches are worth
bool checkLobbyFriends(bool brief);       // lists and waiting messages outlive the service
bool checkLobbyFriendsClient(bool brief); // each message that the friends' client knows
bool checkLobbyWeb(bool brief);           // downloads, and the address of an opponent
bool checkLobbyWebClient(bool brief);     // each answer that a web server can give
bool checkLobbyCrowd(bool brief);         // a thousand people are served in time

// Not among them, since they must begin before this process has started a thread.
bool checkLobbyPolls(bool brief); // each poll of a session gives the right number, whatever is answered
bool checkLobbyPasswords();       // a lobby can't get those that its visitors have elsewhere
bool checkLobbyPlay(bool brief);  // two games meet in the lobby, and their match counts

} // namespace Lab
