// Tells two players how their packets reach each other. Both ask with the key of their match. Each is first
// told to send a few datagrams from the game's port to the service's, which shows what his router makes of
// that port.
#pragma once

#include "platform/sockets.h"
#include "server/limits.h"

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace Server
{

struct AddressQuestion
{
    std::string key;         // of the match
    std::uint32_t from = 0;  // where the question comes from: the player's router, if he has one
    SocketAddress own;       // the player's, in his own network
    std::uint32_t asked = 0; // the service's address, as he knows it
};

class Meetings
{
public:
    explicit Meetings(std::uint16_t port) : m_port(port) {}

    // Returns the text of the answer, or nothing as long as one must wait for datagrams or the other player:
    // then the same question is to be asked again.
    std::optional<std::string> answer(const AddressQuestion& question, Milliseconds now);
    void takeDatagram(SocketAddress from, std::string_view text, Milliseconds now);
    void forgetOld(Milliseconds now); // to be called now and then

private:
    struct Player
    {
        AddressQuestion question;
        std::string tag;      // marks his datagrams
        SocketAddress sender; // of these, as they have arrived
        Milliseconds knownUntil = 0;
        Milliseconds datagramsDue = 0;
        int attempts = 0;
    };
    struct Meeting
    {
        std::vector<Player> players;
        Milliseconds lastQuestion = 0;
    };

    bool mayBegin(std::uint32_t from) const; // a new meeting, on a question from this address
    std::string askForDatagrams(Player& player, Milliseconds now) const;
    static SocketAddress addressOf(const Player& player, const Player& seenBy);

    std::uint16_t m_port;                                // of the service
    std::unordered_map<std::string, Meeting> m_meetings; // by their keys
    std::unordered_map<std::string, std::string> m_tags; // the keys by the players' tags
};

} // namespace Server
