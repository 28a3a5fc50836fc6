#include "comm/link_slots.h"

#include "comm/net/address.h"
#include "shell/focus.h"
#include "system/print.h"
#include "system/timer.h"

// Only focus losses with an established link count: a host may use other windows while he waits for guests.
static void forgetFocusLosses()
{
    APP_focusLosses.since = TIMER_getticks();
    APP_focusLosses.wasAway = APP_focusLosses.isAway.load();
    APP_focusLosses.count = 0;
}

// The flag wasAway alone isn't enough: the timer thread may clear it just when the player leaves.
static bool wasOwnPlayerAway()
{
    return APP_focusLosses.isAway || APP_focusLosses.wasAway;
}

// While a player is in another window, the others wait for him, but not for long and not repeatedly.
static bool isOwnPlayerAwayTooLong()
{
    constexpr int kLongestAbsence = 30 * TIMER_getfrequency(), kMostLosses = 3;
    const FocusLosses& losses = APP_focusLosses;
    return wasOwnPlayerAway() &&
           (int(TIMER_getticks() - losses.since) > kLongestAbsence || losses.count > kMostLosses);
}

bool SysComm::connect(bool creator, std::string_view host)
{
    const std::lock_guard guard(m_lock);
    forgetFocusLosses();
    const int slots = creator && m_severalExpected ? kSlots : 1;
    m_openTo = slots > 1 ? std::optional<std::string>(host) : std::nullopt;
    for (int i = 0; i < slots; ++i)
        open(m_slots[i], creator, host);
    m_remotePort = 0;
    return true;
}

void SysComm::open(Slot& slot, bool creator, std::string_view host)
{
    if (!slot.factory)
        slot.factory = std::make_unique<ZeZeza>();
    PRINT_message("SysComm::ConnectIP: Opening Connection \n");
    // If both games run on one machine, the host gets the usual port, and the guest any other.
    const std::uint32_t address = NetAddrFromText(host);
    const bool sameMachine = address && NetAddrLocalFor(address) == address;
    slot.factory->connect(creator ? ZeZeza::Role::listen : ZeZeza::Role::connect,
                          std::string(host) + ":" + std::to_string(!creator && sameMachine ? 0 : kPort) +
                              ":" + std::to_string(m_remotePort ? m_remotePort : kPort),
                          kUseUdp);
}

bool SysComm::connectModem(std::string_view device, std::string_view number)
{
    const std::lock_guard guard(m_lock);
    Slot& slot = m_slots[0];
    slot.factory = std::make_unique<ZeZeza>();
    slot.factory->connect(number.empty() ? ZeZeza::Role::listen : ZeZeza::Role::connect,
                          std::string(device) + ":" + std::string(number), kUseModem);
    return true;
}

void SysComm::adopt(int slot, std::unique_ptr<Transport> transport)
{
    const std::lock_guard guard(m_lock);
    close(slot);
    m_slots[slot].transport = std::move(transport);
}

void SysComm::completeLinks()
{
    const std::lock_guard guard(m_lock);
    for (int i = 0; i < kSlots; ++i)
    {
        Slot& slot = m_slots[i];
        if (slot.link)
            continue;
        if (m_openTo && !slot.factory && !slot.transport)
            open(slot, true, *m_openTo);
        std::unique_ptr<Transport> transport;
        if (slot.transport && slot.transport->state() == TransportState::connected)
            transport = std::move(slot.transport);
        else if (slot.factory)
            transport = slot.factory->complete();
        if (!transport)
            continue;
        PRINT_message("CheckCreateLink: NetGameUtilComplete done\n");
        slot.link = std::make_unique<NetGameLink>(std::move(transport));
        forgetFocusLosses();
        PRINT_message("CheckCreateLink: NetGameLinkCreate done\n");
        m_events.created(i);
    }
}

void SysComm::receive()
{
    const std::lock_guard guard(m_lock);
    constexpr int kMostPackets = 256; // a flood of them must not hold up the other links
    constexpr NetTick kMillisecondsOfSilence = 1000 * kLongestSilence;
    const bool isAwayTooLong = isOwnPlayerAwayTooLong();
    for (int i = 0; i < kSlots; ++i)
    {
        const Slot& slot = m_slots[i];
        for (int taken = 0; slot.link && taken < kMostPackets; ++taken)
        {
            const std::optional<LinkPacket> packet = slot.link->receive();
            if (!packet)
                break;
            if (packet->kind == kLinkData && packet->length >= 2)
                m_events.received(i, packet->bytes());
        }
        if (!slot.link)
            continue;
        const LinkStatus status = slot.link->status();
        if (i == 0)
            m_figures = status;
        if (isAwayTooLong)
            drop(i, "given up: its player here is in another window", true);
        else if (!status.open)
            drop(i, "closed", false);
        else if (status.clock - status.lastReceive > kMillisecondsOfSilence)
            drop(i, "silent", wasOwnPlayerAway());
        else if (!APP_focusLosses.isAway)
            APP_focusLosses.wasAway = false;
    }
}

void SysComm::drop(int slot, const char* reason, bool ownFault)
{
    PRINT_message("CheckConnectionTimeout - the link to another machine is %s\n", reason);
    m_events.lost(slot, ownFault);
    close(slot);
}

bool SysComm::send(int slot, std::span<const std::byte> packet)
{
    const std::lock_guard guard(m_lock);
    NetGameLink* const link = m_slots[slot].link.get();
    return link && link->send(kLinkData, packet) > 0;
}

void SysComm::close(int slot)
{
    const std::lock_guard guard(m_lock);
    forgetFocusLosses();
    m_slots[slot] = {};
}

void SysComm::closeAll()
{
    const std::lock_guard guard(m_lock);
    m_openTo.reset();
    for (int i = 0; i < kSlots; ++i)
        close(i);
}

bool SysComm::isRefused()
{
    const std::lock_guard guard(m_lock);
    return std::ranges::any_of(m_slots,
                               [](const Slot& slot) { return slot.factory && slot.factory->isClosed(); });
}

LinkStatus SysComm::figures()
{
    const std::lock_guard guard(m_lock);
    return m_figures;
}

int SysComm::roundTrip(int slot)
{
    const std::lock_guard guard(m_lock);
    const Slot& one = m_slots[slot];
    return one.link ? one.link->status().latency : 0;
}
