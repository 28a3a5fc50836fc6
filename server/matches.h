// Brings two players together for a match: by a challenge, or by a search for any opponent.
#pragma once

#include "server/client.h"
#include "server/store.h"

namespace Server
{

class Matches
{
public:
    explicit Matches(Store& store) : m_store(store) {}

    // The player is ready for the opponent whom he names in `readyFor`. The match is arranged if that one has
    // already said the same of him.
    void challenge(Client& client, Client& opponent, ReadyFor readyFor);

    // Finds the player who has searched longest for the same kind of match, or lets this one wait.
    void search(Client& client, int kind);

    // Takes back whatever the player was ready for.
    void withdrawChallenge(Client& client) { client.readyFor = {}; }
    void withdrawSearch(Client& client);

private:
    void arrange(Client& host, Client& guest);

    Store& m_store;
    std::vector<Client*> m_searching; // who has waited longest comes first
};

} // namespace Server
