#include "server/matches.h"

#include "server/message.h"
#include "server/random_text.h"
#include "server/rooms.h"

#include <chrono>
#include <random>

namespace Server
{

void Matches::challenge(Client& client, Client& opponent, ReadyFor readyFor)
{
    client.readyFor = std::move(readyFor);
    if (opponent.readyFor.opponent != client.persona)
        return;
    // If both want to be the host, or neither does, it is the one who was ready first.
    const bool hosts = client.readyFor.hosts && !opponent.readyFor.hosts;
    arrange(hosts ? client : opponent, hosts ? opponent : client);
}

void Matches::search(Client& client, int kind)
{
    withdrawSearch(client);
    const auto found = std::ranges::find_if(
        m_searching, [&](const Client* other)
        { return other->quickKind == kind && other->networkVersion == client.networkVersion; });
    if (found != m_searching.end())
        return arrange(**found, client);
    client.quickKind = kind;
    m_searching.push_back(&client);
}

void Matches::withdrawSearch(Client& client)
{
    if (std::exchange(client.quickKind, 0))
        std::erase(m_searching, &client);
}

void Matches::arrange(Client& host, Client& guest)
{
    constexpr std::size_t kKeyLength = 24;
    const std::string key = randomText(kKeyLength);
    const std::int32_t seed = std::int32_t(std::random_device()() >> 1);
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const auto when = std::uint32_t(std::chrono::duration_cast<std::chrono::seconds>(now).count());
    const std::string tournament = host.readyFor.tournament;
    m_store.addMatch(key, host.persona, guest.persona);

    const auto tell = [&](Client& client, const Client& opponent)
    {
        // Only now does a player learn another one's address. Whoever is in another room is not on his list.
        if (client.room && client.room == opponent.room)
            client.send(personMessage(opponent, client.room).address("A", opponent.address).bytes());
        Message message(LobbyEvent::kMatch);
        message.text("SELF", client.persona)
            .text("HOST", host.persona)
            .text("OPPO", guest.persona)
            .address("ADDR", opponent.address)
            .address("FROM", client.address)
            .number("SEED", seed)
            .date("WHEN", when)
            .text("AUTH", key);
        if (!tournament.empty())
            message.text("P1", tournament);
        client.send(message.bytes());
    };
    tell(host, guest);
    tell(guest, host);
    for (Client* client : {&host, &guest})
    {
        withdrawChallenge(*client);
        withdrawSearch(*client);
    }
}

} // namespace Server
