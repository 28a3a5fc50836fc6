// How machines on one network find each other without a server: each broadcasts what it offers under a name
// and a kind, and keeps a table of what the others have announced. Several programs on one machine find each
// other, too.
#pragma once

#include "comm/net/sock.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class LanNameService
{
public:
    // The program has one service, which lives until nobody holds it any more and then withdraws what it has
    // registered. After NET_shutdown and NET_startup this returns a new one. Returns null if the network
    // can't be used.
    static std::shared_ptr<LanNameService> share();

    ~LanNameService();

    static constexpr std::size_t kLongestName = 31, kLongestText = 119;
    enum Result
    {
        done = 0,
        withoutName = -1,
        withoutKind = -2,
        tooLong = -3,
        unavailable = -4 // the network can't be used
    };
    // The text is a list of items parted by tabs, such as "TCP:~1:1024", in which "~1" stands for this
    // machine's address. The others forget it some time after the lifetime, in seconds from 2 to 250, unless
    // it is announced again, which happens by itself. If name and kind are registered already, only the text
    // changes.
    Result registerName(std::string_view name, std::string_view kind, std::string_view text,
                        int lifetime = 30);
    // An empty name or kind stands for any. Returns false if there is no such registration.
    bool unregister(std::string_view name, std::string_view kind);

    struct Match
    {
        std::uint32_t address;    // of the other machine
        std::uint32_t ownAddress; // under which the other machine knows this one
        bool higher; // true for one of the two programs and false for the other, so that they can share roles
    };
    // Returns the first program other than this one that has registered the name and kind. An empty name or
    // kind stands for any.
    std::optional<Match> find(std::string_view name, std::string_view kind);

    struct Item
    {
        std::string kind;
        std::string text; // with the machine's address in place of "~1"
    };
    // Returns the items that others have registered under the name. The protocols are a list such as
    // "TCP\tUDP", of which one must begin the item; empty for any.
    std::vector<Item> list(std::string_view name, std::string_view protocols, bool includeOwn = false);

private:
    explicit LanNameService(NetSockPointer sock);

    struct Packet;
    struct Registration;
    struct Entry
    {
        std::uint32_t instance, address;
        std::string name, kind, text;
        NetTick expiry;
    };

    bool isOwn(const Entry& entry) const { return entry.instance >> 8 == m_program; }
    void update();
    void take(const Packet& packet, std::uint32_t sender, NetTick now);
    void broadcast(const Packet& packet);

    NetLock m_lock;
    NetSockPointer m_sock;
    std::uint32_t m_program; // a random number; the upper 24 bits of this program's instance numbers
    std::uint8_t m_registrationCount = 0; // the lower 8 bits
    std::vector<Registration> m_registrations;
    std::vector<Entry> m_entries;
    int m_queriesDue = 2; // a second one in case that the first is lost
};
