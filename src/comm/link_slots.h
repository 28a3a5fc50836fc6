// The links to other machines. Each of eight slots makes one connection, by address, over a telephone or over
// a given transport, and then carries packets. A silent link is dropped.
#pragma once

#include "comm/net/game_link.h"
#include "comm/net/transport_factory.h"
#include "system/threads.h"

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

class SysComm
{
public:
    static constexpr int kSlots = 8;
    static constexpr std::uint16_t kPort = 3658;
    static constexpr int kLongestSilence = 4; // seconds

    struct Events // called with the lock held
    {
        std::function<void(int slot, std::span<const std::byte> packet)> received;
        std::function<void(int slot)> created;
        // The link has ended by itself. It is this machine's fault if its player was in another window.
        std::function<void(int slot, bool ownFault)> lost;
    };
    // The lock guards the slots too, so that packets may be handled wherever they arrive.
    SysComm(Lock& lock, Events events) : m_lock(lock), m_events(std::move(events)) {}

    // Begins to listen or to connect. A creator that expects several machines listens on all slots. The host
    // is a dotted address, which a creator may leave empty.
    bool connect(bool creator, std::string_view host);
    // Dials the number, or waits for a call if it is empty.
    bool connectModem(std::string_view device, std::string_view number);
    void adopt(int slot, std::unique_ptr<Transport> transport); // one that is connected or connects by itself
    void expectSeveral(bool several) { m_severalExpected = several; }
    void setRemotePort(std::uint16_t port) { m_remotePort = port; } // of the next connection

    void completeLinks(); // announces links whose connection has come about
    void receive();       // hands out what has arrived and drops silent links
    bool send(int slot, std::span<const std::byte> packet); // false if it must be tried again
    void close(int slot);
    void closeAll();

    bool isRefused();        // the other machine has answered, but closed the connection before it came about
    int roundTrip(int slot); // in milliseconds; 0 without a link
    // Of the first link, also after its end.
    LinkStatus figures();

private:
    struct Slot
    {
        std::unique_ptr<ZeZeza> factory;
        std::unique_ptr<Transport> transport;
        std::unique_ptr<NetGameLink> link;
    };
    void open(Slot& slot, bool creator, std::string_view host);
    void drop(int slot, const char* reason, bool ownFault);

    Lock& m_lock;
    const Events m_events;
    std::array<Slot, kSlots> m_slots;
    bool m_severalExpected = false;
    // Where the host of several machines listens on every free slot, also after somebody has left.
    std::optional<std::string> m_openTo;
    std::uint16_t m_remotePort = 0; // 0 for kPort
    LinkStatus m_figures;
};
