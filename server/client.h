// One connection to the service, and the player at its other end.
#pragma once

#include "comm/service/tag_message.h"
#include "platform/tls.h"
#include "server/limits.h"

namespace Server
{

struct Room;

// Each stage allows what the ones before it do.
enum class Stage
{
    connecting, // until the encryption is agreed on
    connected,
    greeted,  // has the key for passwords
    loggedIn, // to an account
    inLobby   // under a persona
};

// A challenge for which the player is ready, once the other one is, too.
struct ReadyFor
{
    std::string opponent; // empty if there is none
    bool hosts = false;
    std::string tournament; // the client's "P1"
};

constexpr std::size_t kLongestRequest = 4096;

class Client
{
public:
    // A client with something to send puts itself on the list once.
    Client(std::uint64_t ownNumber, Socket accepted, const TlsIdentity& identity,
           std::vector<Client*>& toSend)
        : number(ownNumber), address(accepted.peerAddress().host), socket(std::move(accepted), identity),
          m_toSend(toSend)
    {
    }

    void send(std::span<const std::byte> message)
    {
        output.insert(output.end(), message.begin(), message.end());
        sendSoon();
    }

    void sendSoon()
    {
        if (!std::exchange(isListed, true))
            m_toSend.push_back(this);
    }

    const std::uint64_t number; // never used again
    const std::uint32_t address;

    // The connection.
    TlsSocket socket;
    TagMessageReader reader{kLongestRequest};
    std::vector<std::byte> output; // bytes to send; those before `sent` have been sent
    std::size_t sent = 0;
    bool isListed = false; // among those that have something to send
    bool isLost = false;   // is removed at the end of the pass
    // An answer is being worked on; later requests wait, so that answers keep their order.
    bool isBusy = false;
    Allowance requests{10, 100}; // ten a second
    bool isWaiting = false; // must wait until its limit allows the next request, or until an answer was sent
    Milliseconds lastHeard = 0;
    Milliseconds loginDeadline = 0;

    // The round trip of the service's own "~png".
    Milliseconds nextPing = 0;
    Milliseconds pingSent = 0; // 0 if none is on its way
    int ping = 0;              // milliseconds; 0 if unknown

    // The player.
    Stage stage = Stage::connecting;
    bool isFriend = false; // logged in to the friends' service (friends.h), and not to the lobby
    std::array<std::byte, 16> passwordKey{};
    std::int64_t account = 0;
    std::string accountName;
    std::string persona;
    int place = 0;              // in the ranking; 0 without a match that counts
    std::string record;         // in the form that clients read (ranking.h); empty if the player has no place
    int user = 0;               // the number by which other clients know him
    std::string networkVersion; // players whose games differ in it can't play each other
    bool wantsUsers = false, wantsMessages = false;
    Allowance lines{5, 1000};      // of chat, and new rooms: one a second after the first five
    Allowance challenges{5, 1000}; // these are messages, too, but no chat
    Room* room = nullptr;          // the one in which he is
    Room* watched = nullptr;       // the one whose people he is shown while he is in none
    ReadyFor readyFor;
    int quickKind = 0; // what he searches a quick match for; 0 if he doesn't

private:
    std::vector<Client*>& m_toSend;
};

} // namespace Server
