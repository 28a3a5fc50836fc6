#include "lab/lobby/check.h"

#include <cstdio>

bool Lab::runLobbyChecks(bool brief)
{
    static constexpr struct
    {
        const char* name;
        bool (*run)(bool brief);
    } kChecks[] = {
        {"each message is as it was written out by hand", checkLobbyMessages},
        {"rooms open and close as people come and go", checkLobbyRooms},
        {"every account that was confirmed outlives the service", checkLobbyAccounts},
        {"passwords stand in no log, database or network packet", checkLobbySecrets},
        {"whoever breaks a limit is stopped, and nobody else notices", checkLobbyLimits},
        {"nonsense ends its own connection at most", checkLobbyBadInput},
        {"a service with another key gets no message", checkLobbyKey},
        {"players get what their matches are worth", checkLobbyRanking},
        {"friends, blocked people and waiting messages outlive the service", checkLobbyFriends},
        {"the friends' client understands each message", checkLobbyFriendsClient},
        {"the lobby gives away what it offers, and nothing else", checkLobbyWeb},
        {"downloads arrive whole or fail, whatever the server says", checkLobbyWebClient},
        {"a crowd is served in time", checkLobbyCrowd},
        {"the owner's commands work while the service runs", checkLobbyOwner},
    };
    bool good = true;
    for (const auto& check : kChecks)
    {
        const bool passed = check.run(brief);
        std::printf("%-70s %s\n", check.name, passed ? "good" : "FAILS");
        std::fflush(stdout);
        good = good && passed;
    }
    return good;
}
