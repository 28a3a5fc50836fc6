// Input records become frames. How machines keep in step.

#include "comm/core_waiting.h"

#include "shell/clock.h"
#include "system/byte_order.h"
#include "system/print.h"

#include <cstring>

namespace Comm
{
namespace
{

constexpr std::size_t kRecordBytes = sizeof(MachineBlock);

// The code and a little-endian value; the last two bytes are unused.
constexpr std::size_t kControlBytes = 7;

constexpr int kMostLead = 100; // limit for the difference that a machine can report

int count(PacketList& list)
{
    return int(LIST_count(list));
}

} // namespace

// ---- The pool

// Returns null if all packets are in use.
PCKTELEM* Core::takeElement(PacketKind kind, std::span<const std::byte> payload, std::uint8_t flags)
{
    PCKTELEM* const element = LIST_popfront(m_free);
    if (!element)
    {
        if (!(m_status.fetch_or(kPoolEmpty) & kPoolEmpty))
            PRINT_message("Comm::PCKTELEM - all packets are in use\n");
        return nullptr;
    }
    element->packet = {};
    element->packet.head = std::uint8_t(m_id | int(kind) << 3 | flags << 6);
    element->packet.stampFrame = m_stampFrame;
    element->packet.stampCheck = m_stampChecksum;
    element->packet.length = std::uint8_t(payload.size());
    element->packet.presentMask = presentMask();
    std::ranges::copy(payload, element->packet.payload.begin());
    element->destinations = m_connectedMask;
    return element;
}

void Core::releaseAll(PacketList& list)
{
    while (PCKTELEM* const element = LIST_popfront(list))
        release(element);
}

void Core::keepCopy(PacketList& list, const Packet& packet)
{
    if (PCKTELEM* const element = takeElement(packet.kind(), {}))
    {
        element->packet = packet;
        LIST_append(list, element);
    }
}

void Core::sendControl(ControlCode code, std::uint32_t value, std::uint8_t destinations)
{
    const std::lock_guard guard(m_lock);
    std::array<std::byte, kControlBytes> payload{std::byte(code)};
    BYTES_writeLittle<std::uint32_t>(&payload[1], value);
    if (PCKTELEM* const element = m_connected ? takeElement(PacketKind::control, payload) : nullptr)
    {
        element->destinations = destinations;
        queue(element);
    }
}

// ---- The game's side

bool Core::sendInput(const MachineBlock& block)
{
    const std::lock_guard guard(m_lock);
    if (m_busy)
        return false;
    PCKTELEM* const element = takeElement(PacketKind::inputRecord, std::as_bytes(std::span(&block, 1)));
    if (element)
        queue(element);
    return element != nullptr;
}

std::optional<Frame> Core::takeFrame()
{
    constexpr int kMostMarkers = 64; // which nobody has taken yet
    const std::lock_guard guard(m_lock);
    while (PCKTELEM* const element = LIST_popfront(m_ready))
    {
        if (element->packet.kind() == PacketKind::marker)
        {
            count(m_markers) < kMostMarkers ? LIST_append(m_markers, element) : release(element);
            continue;
        }
        const Frame frame{std::bit_cast<InputFrame>(element->packet.payload), element->packet.presentMask};
        release(element);
        m_playingMask = frame.presentMask;
        m_lastFrame = TIMER_getticks();
        return frame;
    }
    return {};
}

std::optional<Waiting> Core::findStall()
{
    const std::lock_guard guard(m_lock);
    const int ticks = int(TIMER_getticks() - m_lastFrame);
    if (!m_connected || ticks == 0 || m_ready.head)
        return {};
    int missing = (buildsFrames() ? findMissing() : m_missingAtHost) & ~(1 << m_id);
    if (!buildsFrames() && (missing == 0 || m_paused))
        missing = 1 << kHostId; // which waits for nobody, or halts the others
    return missing ? std::optional(Waiting{"for the next step", std::uint8_t(missing), ticks}) : std::nullopt;
}

void Core::advanceFrame(std::uint8_t checksum)
{
    constexpr int kFramesBetweenStamps = 30;
    const std::lock_guard guard(m_lock);
    if (m_frame % kFramesBetweenStamps == 0)
    {
        m_stampFrame = m_frame;
        m_stampChecksum = m_checksum;
    }
    ++m_frame;
    m_checksum = checksum;
}

void Core::pauseOthers(bool paused)
{
    if (isHost())
        sendControl(ControlCode::pause, paused);
}

int Core::framesOfRoundTrip()
{
    const int milliseconds = m_links.roundTrip(m_machines[kHostId].slot);
    return (milliseconds * kLinkedStepsPerSecond + 999) / 1000;
}

bool Core::hasBacklog()
{
    constexpr int kMostReady = 5;
    const std::lock_guard guard(m_lock);
    return m_exchangeActive && count(m_ready) >= kMostReady;
}

bool Core::mustWait(int dueAtOnce)
{
    constexpr int kMostQueued = 10, kMostInFlight = 3;
    const std::lock_guard guard(m_lock);
    if (!m_exchangeActive)
        return false;
    if (hasBacklog())
        return true;
    if (!m_connected)
        return false;
    int queued = 0;
    LIST_foreach(m_sendQueue,
                 [&](const PCKTELEM& element) { queued += element.packet.kind() != PacketKind::broadcast; });
    if (m_paused || queued > kMostQueued)
        return true;
    // With slow pictures, the records for one picture are sent while those for the one before still wait for
    // the other machines, which send theirs one by one.
    const int mostInFlight = kMostInFlight + 2 * (dueAtOnce - 1) + framesOfRoundTrip();
    if (!buildsFrames() && m_framesInFlight > mostInFlight)
        return true;
    // How many steps a machine may be ahead on average. The limits of two machines add up to more than one
    // step, or both would leave out records in turn. A guest's records travel first, so they should wait less
    // at the host.
    constexpr float kMostAhead = 1, kGuestsMostAhead = 0.25f;
    if (m_stepsAhead <= (buildsFrames() ? kMostAhead : kGuestsMostAhead))
        return false;
    m_stepsAhead -= 1; // by leaving out this one
    return true;
}

// ---- The timer's side

void Core::tick()
{
    const std::lock_guard guard(m_lock);
    m_links.receive();
    if (m_connected && buildsFrames() && m_checksSync && !m_outOfSync)
        checkSync();
    while (buildsFrames() && buildFrame())
    {
    }
    measureLead();
    pump();
}

// Measures how far this machine is ahead of the others. Where frames are made, the records of a machine that
// is ahead wait for those of the others. Between peers, each machine's records also wait for the transmission
// time, which is the same in both directions and cancels out.
void Core::measureLead()
{
    constexpr float kWeight = 1.0f / 32; // of a tick: the average follows in a third of a second
    if (!m_connected)
        return;
    const float ahead =
        joinsAsPeer() ? float(m_lead - m_peerLead) / 2 : float(isHost() ? m_lead : -m_peerLead);
    m_stepsAhead += (ahead - m_stepsAhead) * kWeight;
    const int own = count(m_machines[m_id].records);
    forActive([&](int, MACHINE& machine)
              { machine.behind += (float(own - count(machine.records)) - machine.behind) * kWeight; });
}

void Core::checkSync()
{
    const PCKTELEM* const own = m_machines[m_id].records.head;
    if (!own)
        return;
    forActive(
        [&](int id, const MACHINE& machine)
        {
            const PCKTELEM* const other = machine.records.head;
            if (m_outOfSync || !other || own->packet.stampFrame == 0 ||
                other->packet.stampFrame != own->packet.stampFrame ||
                other->packet.stampCheck == own->packet.stampCheck)
                return;
            PRINT_message("COMM_CB_OUTOFSYNCH - machine %d plays another match from frame %d on\n", id,
                          own->packet.stampFrame);
            m_outOfSync = true;
            m_status |= kOutOfSync;
            if (onOutOfSync)
                onOutOfSync();
        });
}

// Returns the machines whose records the next frame lacks, one bit each.
int Core::findMissing()
{
    int missing = m_machines[m_id].records.head ? 0 : 1 << m_id;
    forActive([&](int id, const MACHINE& machine) { missing |= machine.records.head ? 0 : 1 << id; });
    return missing;
}

// Joins one record of each machine. Returns false if one of them is still to come.
bool Core::buildFrame()
{
    constexpr int kMany = 1000;
    MACHINE& own = m_machines[m_id];
    const int waiting = count(own.records);
    int least = m_connected ? kMany : 0;
    forActive([&](int, MACHINE& machine) { least = std::min(least, count(machine.records)); });
    m_lead = waiting - least;
    if (waiting == 0 || (m_connected && m_exchangeActive && least == 0))
        return false;
    PCKTELEM* const frame = takeElement(PacketKind::frame, {});
    if (!frame)
        return false;
    const auto add = [&](int id, MACHINE& machine)
    {
        PCKTELEM* const record = LIST_popfront(machine.records);
        if (!record)
            return; // the exchange is off
        std::memcpy(&frame->packet.payload[std::size_t(id) * kRecordBytes], record->packet.payload.data(),
                    kRecordBytes);
        release(record);
    };
    add(m_id, own);
    forActive(add);
    frame->packet.length = sizeof(InputFrame);
    queue(frame);
    return true;
}

// Frames and input overtake the pieces of broadcast messages, so a long message doesn't hold up the match.
PCKTELEM* Core::takeQueued()
{
    const PCKTELEM* const first = LIST_find(m_sendQueue, [](const PCKTELEM& element)
                                            { return element.packet.kind() != PacketKind::broadcast; });
    const bool overtakes = first && (first->packet.kind() == PacketKind::frame ||
                                     first->packet.kind() == PacketKind::inputRecord);
    return overtakes ? LIST_remove(m_sendQueue, first) : LIST_popfront(m_sendQueue);
}

// One packet leaves at each tick. What stays on this machine takes no turn.
void Core::pump()
{
    constexpr std::uint32_t kKeepAliveInterval = 100;
    const std::uint32_t now = TIMER_getticks();
    if (now - m_lastKeepAlive > kKeepAliveInterval && LIST_count(m_sendQueue) == 0)
    {
        m_lastKeepAlive = now;
        sendControl(ControlCode::keepAlive, std::uint32_t(m_lead));
        const bool isStalled = now - m_lastFrame > kKeepAliveInterval / 2; // in play it would delay a frame
        if (isHost() && !isPeerMode() && isStalled)
            sendControl(ControlCode::missing, std::uint32_t(findMissing()));
    }
    while (PCKTELEM* const element = takeQueued())
    {
        const PacketKind kind = element->packet.kind();
        const bool staysHere = kind == PacketKind::frame         ? joinsAsPeer()
                               : kind == PacketKind::inputRecord ? isHost() && !joinsAsPeer()
                                                                 : false;
        const bool leaves = m_connected && !staysHere;
        if (leaves && !send(*element))
            return LIST_prepend(m_sendQueue, element);
        keep(element);
        if (leaves)
            return;
    }
}

// Applies the packet on this machine, as the others do when they receive it.
void Core::keep(PCKTELEM* element)
{
    switch (element->packet.kind())
    {
    case PacketKind::inputRecord:
        if (buildsFrames())
            return LIST_append(m_machines[m_id].records, element);
        ++m_framesInFlight;
        break;
    case PacketKind::marker:
        if (isHost() || isPeerMode())
            return LIST_append(m_ready, element);
        break;
    case PacketKind::frame:
        return LIST_append(m_ready, element);
    default:
        break;
    }
    release(element);
}

// Returns whether every machine has it now.
bool Core::send(PCKTELEM& element)
{
    Packet& packet = element.packet;
    std::size_t length = packet.length;
    while (length > 1 && packet.payload[length - 1] == std::byte(0))
        --length;
    bool sent = true;
    forActive(
        [&](int id, MACHINE& machine)
        {
            if (!sent || !(element.destinations >> id & 1))
                return;
            // The average, since no records wait right after a frame has been made.
            machine.behindToSend =
                std::clamp(machine.behindToSend + machine.behind, -float(kMostLead), float(kMostLead));
            packet.lead = std::int8_t(std::lround(machine.behindToSend));
            machine.behindToSend -= float(packet.lead);
            sent = m_links.send(machine.slot,
                                std::as_bytes(std::span(&packet, 1)).first(Packet::kHeaderBytes + length));
            if (sent)
                element.destinations = std::uint8_t(element.destinations & ~(1 << id));
        });
    return sent;
}

void Core::receive(int slot, std::span<const std::byte> bytes)
{
    const auto sender =
        std::ranges::find_if(m_machines, [&](const MACHINE& machine)
                             { return machine.state == MACHINE::State::active && machine.slot == slot; });
    if (sender == m_machines.end() || bytes.size() < Packet::kHeaderBytes || bytes.size() > sizeof(Packet))
        return;
    // The zeros at the end of the payload don't travel.
    Packet packet;
    std::memcpy(static_cast<void*>(&packet), bytes.data(), bytes.size());
    if (packet.length > Packet::kPayloadBytes)
        return;
    const int id = int(sender - m_machines.begin());
    m_peerLead = packet.lead;
    switch (packet.kind())
    {
    case PacketKind::inputRecord:
        return receiveRecord(*sender, packet);
    case PacketKind::marker:
        return receiveMarker(id, packet);
    case PacketKind::frame:
        if (buildsFrames() || packet.length != sizeof(InputFrame))
            return;
        --m_framesInFlight;
        m_missingAtHost = 0;
        packet.presentMask = std::uint8_t((packet.presentMask & ((1 << kMachines) - 1)) | 1 << kHostId);
        return keepCopy(m_ready, packet);
    case PacketKind::control:
        return receiveControl(id, packet);
    case PacketKind::broadcast:
    case PacketKind::reliable:
        return receiveFragment(id, packet);
    }
}

void Core::receiveRecord(MACHINE& sender, const Packet& packet)
{
    constexpr int kMostWaiting = 250; // records of a single machine; one that keeps in step never has as many
    if (!buildsFrames() || packet.length != kRecordBytes)
        return;
    if (count(sender.records) < kMostWaiting)
        return keepCopy(sender.records, packet);
    PRINT_message("COMM - a machine sends more than can be played\n");
    expel(sender);
}

void Core::receiveMarker(int sender, Packet packet)
{
    // To peekMarker(), 0 means none: such a marker would hide all that come after it. If the number is cut
    // short, what is passed on may be 0, too.
    if (asksTooMuch(sender) || packet.length < sizeof(std::uint32_t) ||
        BYTES_readLittle<std::uint32_t>(packet.payload.data()) == 0)
        return;
    // Only the host of a client-server game passes on what others have sent.
    if (isHost() || isPeerMode())
        packet.head = std::uint8_t(sender | int(PacketKind::marker) << 3);
    if (!isHost() || isPeerMode())
        return keepCopy(m_ready, packet);
    if (PCKTELEM* const element = takeElement(PacketKind::marker, packet.data()))
    {
        element->packet.head = packet.head;
        queue(element); // to all, the sender among them
    }
}

// Returns whether this machine makes others answer too often: each answer, and each marker that is passed on,
// delays the frames by one turn.
bool Core::asksTooMuch(int sender)
{
    constexpr int kTicksForOne = 10, kMostAtOnce = 32;
    MACHINE& machine = m_machines[sender];
    const std::uint32_t now = TIMER_getticks();
    const int wait = std::max(int(machine.busyUntil - now), 0);
    if (wait >= kMostAtOnce * kTicksForOne)
        return true;
    machine.busyUntil = now + std::uint32_t(wait + kTicksForOne);
    return false;
}

void Core::receiveControl(int sender, const Packet& packet)
{
    const auto value = BYTES_readLittle<std::uint32_t>(&packet.payload[1]);
    const auto answerTo = std::uint8_t(1 << sender);
    switch (ControlCode(packet.payload[0]))
    {
    case ControlCode::assignId:
        if (m_creator)
        {
            if (!asksTooMuch(sender))
                sendControl(ControlCode::assignId, std::uint32_t(sender), answerTo);
        }
        else if (!m_idAssigned && value > kHostId && value < kMachines)
        {
            m_id = int(value);
            m_idAssigned = true;
        }
        break;
    case ControlCode::ready:
        m_machines[sender].ready = true;
        break;
    case ControlCode::barrier:
        if (packet.sender() == m_id)
            m_status |= kStrayBarrier;
        else
            m_machines[sender].barrier = int(value);
        break;
    case ControlCode::ping:
        if (!asksTooMuch(sender))
            sendControl(ControlCode::pingAnswer, value, answerTo);
        break;
    case ControlCode::pingAnswer:
        m_pingTicks = int(TIMER_getticks() - value);
        break;
    case ControlCode::pause:
        if (sender == kHostId)
            m_paused = value != 0;
        break;
    case ControlCode::keepAlive:
        m_peerLead = std::clamp(int(value), -kMostLead, kMostLead);
        break;
    case ControlCode::missing:
        m_missingAtHost = std::uint8_t(value & ((1 << kMachines) - 1));
        break;
    }
}

} // namespace Comm
