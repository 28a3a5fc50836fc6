// Connecting and disconnecting machines.

#include "comm/core_waiting.h"

#include "system/print.h"
#include "system/settings.h"

namespace Comm
{

Core::Core()
    : m_pool(std::make_unique<std::array<PCKTELEM, 1024>>()),
      m_links(m_lock, {.received = [this](int slot, auto packet) { receive(slot, packet); },
                       .created = [this](int slot) { addLink(slot); },
                       .lost = [this](int slot, bool ownFault) { removeLink(slot, ownFault); }})
{
    // Hands over each element as free, before the first packet needs one.
    for (PCKTELEM& element : *m_pool)
        release(&element);
}

Core::~Core()
{
    // Closes the links while the members that their handlers use still exist.
    stop();
}

void Core::start()
{
    stop();
    // stop() leaves this flag alone, so it can still be asked after a game has ended; only a new
    // start clears it.
    m_outOfSync = false;
    m_exchangeActive = true;
    m_checksSync = !VAR_getint("COMM_NO_SYNCH_CHECK");
    m_messageBytes = m_messageTicks = 1;
    m_started = true;
}

void Core::stop()
{
    // flush() locks again below while this guard is held, so m_lock has to be recursive.
    const std::lock_guard guard(m_lock);
    m_started = false;
    m_links.closeAll();
    for (MACHINE& machine : m_machines)
    {
        machine.state = MACHINE::State::absent;
        machine.barrier = 0;
    }
    m_connected = false;
    m_connectedMask = 0;
    m_id = kHostId;
    m_barrier = m_busy = 0;
    m_paused = false;
    m_playingMask = 0;
    m_status = 0;
    m_messages.clear();
    flush();
}

// Removes all waiting packets; frames are counted from 0 again.
void Core::flush()
{
    const std::lock_guard guard(m_lock);
    for (PacketList* const list : {&m_sendQueue, &m_markers, &m_ready})
        releaseAll(*list);
    for (MACHINE& machine : m_machines)
    {
        releaseAll(machine.records);
        machine.pending.reset();
        machine.ready = false;
    }
    m_lead = m_peerLead = m_framesInFlight = m_missingAtHost = 0;
    m_frame = m_checksum = m_stampFrame = m_stampChecksum = 0;
    m_lastFrame = TIMER_getticks();
}

// Finds a number for a new link. The creator gives the first free one after the host's; a guest
// files its only link under the host's number. The machine stays pending until poll() admits it.
void Core::addLink(int slot)
{
    PRINT_message("COMMCONN_allocNewConnection\n");
    for (const MACHINE& machine : m_machines)
        if (machine.state != MACHINE::State::absent && machine.slot == slot)
            return PRINT_message("COMMCONN_allocNewConnection: connection already exist, do nothing\n");
    int id = kHostId;
    if (m_creator)
    {
        PRINT_message("COMMCONN_allocNewConnection: Creator\n");
        while (++id < kMachines && m_machines[id].state != MACHINE::State::absent)
        {
        }
    }
    else
    {
        PRINT_message("COMMCONN_allocNewConnection: Not Creator\n");
        m_id = kHostId + 1; // preliminary, until the host has assigned a number
    }
    // The first test must come first: when all numbers are taken, id is one past the end of the
    // array. The second closes a guest's surplus link.
    if (id == kMachines || m_machines[id].state != MACHINE::State::absent)
        return m_links.close(slot);
    MACHINE& machine = m_machines[id];
    machine.slot = slot;
    machine.barrier = 0;
    machine.ready = false;
    machine.pending.reset();
    machine.sentDamage = false;
    machine.behind = machine.behindToSend = 0;
    machine.busyUntil = TIMER_getticks();
    // Set last, because poll() looks for pending machines without taking the lock.
    machine.state = MACHINE::State::pending;
    PRINT_message("COMMCONN_allocNewConnection: COMM_CONNECTION_OK\n");
}

void Core::removeLink(int slot, bool ownFault)
{
    for (int id = 0; id < kMachines; ++id)
    {
        MACHINE& machine = m_machines[id];
        if (machine.state == MACHINE::State::absent || machine.slot != slot)
            continue;
        // Only a machine that was admitted counts as a loss; a pending one vanishes without a
        // note.
        if (machine.state == MACHINE::State::active)
        {
            // The first one to break a link stays on record here, while m_latestLoss is
            // overwritten each time.
            if (m_quitter == kNobody)
                m_quitter = ownFault ? m_id.load() : id;
            m_latestLoss = {id, ownFault};
        }
        machine.state = MACHINE::State::absent;
        releaseAll(machine.records);
        m_connectedMask = std::uint8_t(m_connectedMask & ~(1 << id));
        // Only the last departure is reported, and once, because exchange() clears the flag. With
        // mask 6, the loss of machine 1 leaves 4 and nothing is said; the loss of machine 2 then
        // leaves 0 and is reported.
        if (m_connectedMask != 0 || !m_connected.exchange(false))
            continue;
        m_status |= kAloneAgain;
        if (onMachinesLost)
            onMachinesLost(id);
    }
}

// As if the machine had left by itself.
void Core::expel(const MACHINE& machine)
{
    const int slot = machine.slot;
    // The machine is absent before its link is closed, so a further report about this slot finds
    // nothing to remove.
    removeLink(slot, false);
    m_links.close(slot);
}

void Core::giveUp(std::uint8_t machines)
{
    const std::lock_guard guard(m_lock);
    forActive(
        [&](int id, const MACHINE& machine)
        {
            // With mask 4 the host expels machine 2, whereas a guest drops its link to the host
            // whatever the mask says.
            if (!isHost() || machines >> id & 1) // a guest has a link to the host only
                expel(machine);
        });
    // Replaces what expel() has just noted: mask 4 names machine 2. Zero is excluded because it
    // has no lowest set bit to name a machine.
    if (!isHost() && machines != 0)
        m_latestLoss = {std::countr_zero(machines), false}; // which may be another guest
}

int Core::countOthers()
{
    return std::popcount(m_connectedMask.load());
}

std::optional<int> Core::whoBrokeLink() const
{
    const int machine = m_quitter;
    return machine == kNobody ? std::nullopt : std::optional(machine);
}

std::optional<LinkLoss> Core::latestLoss()
{
    const std::lock_guard guard(m_lock);
    return m_latestLoss;
}

int Core::countPending()
{
    const std::lock_guard guard(m_lock);
    return int(std::ranges::count(m_machines, MACHINE::State::pending, &MACHINE::state));
}

int Core::countMachines()
{
    if (!m_connected)
        return 1;
    const std::lock_guard guard(m_lock);
    // Until the playing mask is known, that is, while it is 0, those present are counted.
    return isPeerMode() ? 2 : std::popcount(m_playingMask ? m_playingMask : presentMask());
}

bool Core::isPresent(int machine)
{
    if (!m_connected)
        return machine == kHostId;
    const std::lock_guard guard(m_lock);
    // The shift applies before the &, so mask 5 means that machines 0 and 2 are in the game.
    return (buildsFrames() || !m_playingMask ? presentMask() : m_playingMask) >> machine & 1;
}

bool Core::poll()
{
    m_links.completeLinks();
    // This look without the lock is only a first choice; admit() checks the state again under it.
    for (int id = 0; id < kMachines; ++id)
        if (m_machines[id].state == MACHINE::State::pending)
            admit(id);
    return isConnected();
}

void Core::admit(int id)
{
    {
        // Held for this block only. The wait further down must not keep the lock, which the links
        // share, while the host's answer is due.
        const std::lock_guard guard(m_lock);
        if (m_machines[id].state != MACHINE::State::pending)
            return; // the machine has left during this call
        m_machines[id].state = MACHINE::State::active;
        m_connectedMask = std::uint8_t(m_connectedMask | 1 << id);
        m_connected = true;
        // Cleared before the first request, so that an answer from an earlier game can't pass for
        // the new one.
        m_idAssigned = false;
    }
    if (m_creator)
        return;

    // Waits until the host has told this machine its number.
    constexpr int kRepeatEvery = 20, kPatience = 10 * TIMER_getfrequency();
    const std::uint32_t began = TIMER_getticks();
    std::uint32_t nextRequest = began;
    const bool assigned = waitUntil("to be admitted to the game",
                                    [&]
                                    {
                                        const std::uint32_t now = TIMER_getticks();
                                        // The signed difference still works when the tick counter
                                        // wraps: 5 - 0xFFFFFFFE is 7, so the request is due. The
                                        // first one is due at once.
                                        if (std::int32_t(now - nextRequest) >= 0)
                                        {
                                            nextRequest = now + kRepeatEvery;
                                            sendControl(ControlCode::assignId, std::uint32_t(id));
                                        }
                                        // The result is the mask of machines still waited for, and
                                        // 0 ends the wait, whether the number has come or the time
                                        // is up.
                                        return m_idAssigned || now - began > kPatience ? 0 : 1 << id;
                                    });
    // A time-out also ends the wait with 0, hence the second test. Without a number the machine
    // can't take part, and the link is given up.
    if (!assigned || !m_idAssigned)
        stop();
}

} // namespace Comm
