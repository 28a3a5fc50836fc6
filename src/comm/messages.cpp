// Messages of any length, markers between frames, and points at which the machines wait for each other.

#include "comm/core_waiting.h"

#include "system/byte_order.h"
#include "system/crc16.h"
#include "system/print.h"

namespace Comm
{
namespace
{

// Of a long message's first packet: an unused byte, the checksum and the length.
constexpr std::size_t kHeadBytes = 7, kChecksumAt = 1, kLengthAt = 3;

} // namespace

// ---- Messages

// The function gets one packet after another and returns false to end the message.
template<class Send>
bool Core::sendPieces(PacketKind kind, std::span<const std::byte> data, Send sendPiece)
{
    // The lock covers only the taking of the element, as sendPiece may wait for long. The element
    // may be null, which sendPiece has to check.
    const auto piece = [&](Fragment position, std::span<const std::byte> bytes)
    {
        const std::lock_guard guard(m_lock);
        return takeElement(kind, bytes, std::uint8_t(position));
    };
    // A short message travels in one packet, without length or checksum.
    if (data.size() <= Packet::kPayloadBytes)
        return sendPiece(piece(Fragment::whole, data));
    std::array<std::byte, kHeadBytes> head{};
    BYTES_writeLittle<std::uint16_t>(&head[kChecksumAt], CRC16_compute(data, kCrc16Start));
    BYTES_writeLittle<std::uint32_t>(&head[kLengthAt], std::uint32_t(data.size()));
    bool sent = sendPiece(piece(Fragment::first, head));
    // Stops while at most one payload is left, so the last packet is never empty: data of exactly
    // two payloads goes as first, one middle and last.
    for (; sent && data.size() > Packet::kPayloadBytes; data = data.subspan(Packet::kPayloadBytes))
        sent = sendPiece(piece(Fragment::middle, data.first(Packet::kPayloadBytes)));
    return sent && sendPiece(piece(Fragment::last, data));
}

// Blocks until send() has taken the last piece or a wait fails. Each wait ends at 0; until then it
// gets the element's destinations as the mask of machines it waits for. Meanwhile m_busy makes
// another sendData, a broadcast or a marker fail.
bool Core::sendData(std::span<const std::byte> data)
{
    if (!m_connected || m_busy || data.size() > kLongestMessage)
        return false;
    ++m_busy;
    const std::uint32_t began = TIMER_getticks();
    const bool sent =
        sendPieces(PacketKind::reliable, data,
                   [this](PCKTELEM* element)
                   {
                       const bool taken =
                           element && waitUntil("to send a message", [&]
                                                { return send(*element) ? 0 : int(element->destinations); });
                       if (element)
                           release(element);
                       return taken;
                   });
    m_busy = std::max(m_busy - 1, 0);
    m_messageBytes += std::int64_t(data.size());
    m_messageTicks += TIMER_getticks() - began;
    return sent;
}

// Only queues, so it doesn't wait as sendData does. In peer mode a guest keeps its own copy here,
// since the host passes on only its own messages there.
bool Core::broadcast(std::span<const std::byte> data)
{
    if (!m_connected || m_busy || data.size() > kLongestMessage)
        return false;
    // A guest of a client-server game gets its own messages back from the host, in the order of all.
    if (isHost() || isPeerMode())
    {
        const std::lock_guard guard(m_lock);
        m_messages.push_back({m_id, false, 0, data.size(), {data.begin(), data.end()}});
    }
    if (isHost())
        return true; // it sends the message when the game reads it
    return sendPieces(PacketKind::broadcast, data,
                      [this](PCKTELEM* element)
                      {
                          if (element)
                              queue(element);
                          return element != nullptr;
                      });
}

std::optional<INFO> Core::takeMessage(bool reliable)
{
    SYNCTASK_run();
    return findMessage(reliable);
}

// Both kinds share m_messages, so this takes the oldest of the wanted kind and leaves the others
// in their order.
std::optional<INFO> Core::findMessage(bool reliable)
{
    const std::lock_guard guard(m_lock);
    const auto found = std::ranges::find(m_messages, reliable, &INFO::reliable);
    if (found == m_messages.end())
        return {};
    INFO message = std::move(*found);
    m_messages.erase(found);
    return message;
}

std::optional<INFO> Core::takeData()
{
    return takeMessage(true);
}

// An empty result doesn't prove that no message is there: a connected host with more than 10
// elements still to send gets nothing until the queue has shrunk.
std::optional<INFO> Core::takeBroadcast()
{
    constexpr std::size_t kMostQueued = 10;
    // Passing on a message takes turns of the pump from the frames, so the next one waits for a while.
    if (isHost() && m_connected && LIST_count(m_sendQueue) > kMostQueued)
        return {};
    // Reading is what makes the host send a message on. In client-server mode it forwards
    // everybody's, its own included, so the order of its reading becomes the order for all.
    std::optional<INFO> message = takeMessage(false);
    if (message && isHost() && m_connected && (m_mode == Mode::clientServer || message->sender == m_id))
        sendPieces(PacketKind::broadcast, message->data,
                   [this](PCKTELEM* element)
                   {
                       if (element)
                           queue(element);
                       return element != nullptr;
                   });
    return message;
}

// Takes a reliable message from anybody; senders only decides how long to wait. Once all of those
// have left, the mask is 0 and the wait ends without a message.
std::optional<INFO> Core::waitData(std::uint8_t senders)
{
    std::optional<INFO> message = takeData(); // perhaps from a machine that has left since
    if (!message)
        waitUntil("for a message",
                  [&]
                  {
                      message = findMessage(true);
                      return message ? 0 : m_connectedMask & senders;
                  });
    return message;
}

// Joins a machine's pieces in its one pending message, which serves both kinds. A piece that
// doesn't fit discards what has been gathered, and later ones are ignored until the next first
// piece.
void Core::receiveFragment(int sender, const Packet& packet)
{
    constexpr int kMostUnread = 64; // of each machine; the game reads them, unless somebody floods it
    MACHINE& machine = m_machines[sender];
    std::optional<INFO>& pending = machine.pending;
    const bool reliable = packet.kind() == PacketKind::reliable;
    const auto complete = [&](INFO message)
    {
        if (std::ranges::count(m_messages, sender, &INFO::sender) < kMostUnread)
            m_messages.push_back(std::move(message));
    };
    const std::span<const std::byte> data = packet.data();
    switch (Fragment(packet.flags()))
    {
    case Fragment::whole:
        complete({sender, reliable, 0, data.size(), {data.begin(), data.end()}});
        break;
    case Fragment::first:
        pending = INFO{sender,
                       reliable,
                       BYTES_readLittle<std::uint16_t>(&packet.payload[kChecksumAt]),
                       BYTES_readLittle<std::uint32_t>(&packet.payload[kLengthAt]),
                       {}};
        if (pending->length > kLongestMessage)
            pending.reset();
        break;
    case Fragment::middle:
    case Fragment::last:
        if (!pending || pending->reliable != reliable || pending->data.size() + data.size() > pending->length)
            return pending.reset();
        pending->data.insert(pending->data.end(), data.begin(), data.end());
        if (Fragment(packet.flags()) == Fragment::middle)
            return;
        if (pending->data.size() == pending->length &&
            CRC16_compute(pending->data, kCrc16Start) == pending->checksum)
            complete(std::move(*pending));
        else if (!std::exchange(machine.sentDamage, true))
            PRINT_message("COMM - a message from machine %d arrived damaged\n", sender);
        // Needed even after the move, which leaves the optional engaged.
        pending.reset();
    }
}

// ---- Markers

bool Core::sendMarker(std::uint32_t value)
{
    const std::lock_guard guard(m_lock);
    std::array<std::byte, 4> payload;
    BYTES_writeLittle<std::uint32_t>(payload.data(), value);
    PCKTELEM* const element = m_busy ? nullptr : takeElement(PacketKind::marker, payload);
    if (element)
        queue(element);
    return element != nullptr;
}

// Returns 0 for no marker as well as for a marker of value 0; takeMarker tells them apart by
// looking at the head itself.
std::uint32_t Core::peekMarker()
{
    const std::lock_guard guard(m_lock);
    return m_markers.head ? BYTES_readLittle<std::uint32_t>(m_markers.head->packet.payload.data()) : 0;
}

int Core::markerSender()
{
    const std::lock_guard guard(m_lock);
    return m_markers.head ? m_markers.head->packet.sender() : m_id.load();
}

bool Core::takeMarker(std::uint32_t value)
{
    const std::lock_guard guard(m_lock);
    // peekMarker takes m_lock a second time on this thread, so the lock has to be recursive.
    if (!m_markers.head || peekMarker() != value)
        return false;
    release(LIST_popfront(m_markers));
    return true;
}

// ---- Meeting points

void Core::waitUntilAllReady()
{
    // Bit n of the mask stands for machine n: if 1 and 2 are missing, it is 6. The flags are
    // cleared in the same step that finds them complete, so the next round needs a new word from
    // everybody.
    waitUntil("until everybody is ready",
              [this]
              {
                  int missing = 0;
                  forActive([&](int id, const MACHINE& machine) { missing |= machine.ready ? 0 : 1 << id; });
                  if (missing == 0)
                      forActive([](int, MACHINE& machine) { machine.ready = false; });
                  return missing;
              });
}

// Packets keep their order, so whoever hears that all are ready has heard all that was sent before. The host
// flushes between its first and second word, the guests between their second and third.
void Core::resetAtQuietPoint(const std::function<void()>& change)
{
    const auto reset = [&]
    {
        flush();
        if (change)
            change();
    };
    // Keeps sendData, broadcast and sendMarker from adding anything during the reset.
    ++m_busy;
    const auto tellReady = [this] { sendControl(ControlCode::ready, 0); };
    if (isHost())
    {
        // The first wait shows that the guests have arrived, the second that they have heard the
        // host's first word. The third holds the host back until they have reset too.
        waitUntilAllReady();
        tellReady();
        waitUntilAllReady();
        reset();
        tellReady();
        waitUntilAllReady();
    }
    else
    {
        // A guest may go on right after its third word, since the host's second one was sent after
        // the host's own reset.
        tellReady();
        waitUntilAllReady();
        tellReady();
        waitUntilAllReady();
        reset();
        tellReady();
    }
    m_busy = std::max(m_busy - 1, 0);
}

bool Core::synchronise()
{
    constexpr int kLastBarrier = 31;
    if (!m_connected)
    {
        flush();
        return false;
    }
    {
        const std::lock_guard guard(m_lock);
        // Runs from 1 to 31 and then starts at 1 again, so a machine that is one meeting point
        // behind doesn't pass for one that has arrived.
        m_barrier = m_barrier % kLastBarrier + 1;
    }
    const auto tellBarrier = [this] { sendControl(ControlCode::barrier, std::uint32_t(m_barrier)); };
    // Guests report first, and the host answers only when it has met them all. The host's number
    // therefore tells a guest that the others are there.
    if (!isHost())
        tellBarrier();
    const bool met = waitUntil("at a meeting point",
                               [this]
                               {
                                   int missing = 0;
                                   forActive([&](int id, const MACHINE& machine)
                                             { missing |= machine.barrier == m_barrier ? 0 : 1 << id; });
                                   return missing;
                               });
    if (!met)
        return false;
    if (isHost())
        tellBarrier();
    resetAtQuietPoint();
    return m_connected;
}

void Core::resetBarrier()
{
    const std::lock_guard guard(m_lock);
    m_barrier = 1;
}

// The switch is made between the waits of the reset, so all machines must make this call at the
// same point, or the others wait for the one that doesn't.
void Core::setExchangeActive(bool active)
{
    resetAtQuietPoint([&] { m_exchangeActive = active; });
}

void Core::setBusy(bool busy)
{
    const std::lock_guard guard(m_lock);
    m_busy = std::max(m_busy + (busy ? 1 : -1), 0);
}

// In kilobytes a second, from sendData alone. With 1000 ticks a second, 204800 bytes in 2000 ticks
// give 204800 * 1000 / 2000 / 1024 = 100.
int Core::sendRate() const
{
    constexpr int kBytesOfKilobyte = 1024;
    return m_messageTicks == 0
               ? 0
               : int(m_messageBytes * TIMER_getfrequency() / m_messageTicks / kBytesOfKilobyte);
}

std::optional<int> Core::ping(int timeout)
{
    m_pingTicks.reset();
    const std::uint32_t began = TIMER_getticks();
    sendControl(ControlCode::ping, began);
    // The timeout counts timer ticks, and the unsigned difference stays right when the counter
    // wraps. Without an answer in time the result is empty.
    waitUntil("for an answer", [&]
              { return m_pingTicks || int(TIMER_getticks() - began) > timeout ? 0 : int(m_connectedMask); });
    return m_pingTicks;
}

} // namespace Comm
