/*
 * Sends numbered packets as frames through a serial port, confirms what arrives and repeats from
 * the first missing number on. Calls from outside change m_state or queue into m_sending under
 * m_lock; one thread, in work(), waits for the port, reads it and closes it. Bytes read go through
 * m_reader and handleFrame() to m_received, and frames to be sent go through writeFrame() and
 * m_output to the port. A session begins with the connecting side's request and the listener's
 * reply, and outlasts suspend() and resume().
 */
#include "comm/net/serial_transport.h"

#include "system/number.h"
#include "system/print.h"
#include "system/settings.h"

#include <random>
#include <system_error>

namespace
{

// Frames with these words in place of a packet's number carry no packet. The first three have the session's
// number as their second word.
enum SerialWord : std::uint32_t
{
    kSerialRequest = 1, // to be connected
    kSerialReply = 2,
    kSerialGoodbye = 3,
    kSerialResend = 4 // from the number that is the second word
};

constexpr std::string_view kSerialNames[] = {VAR_name("COM1"), VAR_name("COM2"), VAR_name("COM3"),
                                             VAR_name("COM4")};

constexpr NetTick kSerialTouchInterval = 1000; // ms
constexpr NetTick kSerialLongestSilence = 45000;
constexpr NetTick kSerialFarewell = 2000; // the most that closing a port waits for what is still to be sent
constexpr std::chrono::milliseconds kSerialWait(100);

// The device behind "COM1" to "COM4", or "".
std::string serialDevice(std::string_view name)
{
    const bool known = std::ranges::count(kSerialNames, name) > 0;
    const char* const device = known ? VAR_getstring(name) : nullptr;
    return device ? device : "";
}

// Cuts the options at the commas: of "57600,+RTS" the first round takes "57600" and removes 6
// characters, the second takes "+RTS" and removes the 4 that are left. No options give the default
// format; an unknown word or a rate of 0 or less gives none.
std::optional<SerialFormat> readFormat(std::string_view options)
{
    SerialFormat format;
    while (!options.empty())
    {
        const std::string_view option = options.substr(0, options.find(','));
        options.remove_prefix(std::min(option.size() + 1, options.size()));
        if (option == "+RTS" || option == "+CTS")
            format.handshake = true;
        else if (const auto baud = NUMBER_read<int>(option); baud && *baud > 0)
            format.baud = *baud;
        else if (option != "-RTS" && option != "-CTS")
            return std::nullopt;
    }
    return format;
}

} // namespace

// The thread enters work() at once and uses the other members, so m_thread must stay the last one
// declared. A packet's length has a single byte in the frame, hence the limit of 255.
TransportSerial::TransportSerial(int largestPacket, int receiveSlots, int sendSlots)
    : m_received(std::min(largestPacket, SerialFrame::kLongestPacket), receiveSlots),
      m_sending(std::min(largestPacket, SerialFrame::kLongestPacket), sendSlots), m_thread([this] { work(); })
{
}

// disconnect() comes first because it needs the running thread to close the port. m_ending is set
// under the lock so that the thread cannot miss the notification between its test and its wait.
TransportSerial::~TransportSerial()
{
    disconnect();
    {
        const std::lock_guard guard(m_lock);
        m_ending = true;
    }
    m_changed.notify_all();
    m_thread.join();
}

std::unique_ptr<Transport> TransportCreateSerial(int largestPacket, int receiveSlots, int sendSlots)
{
    try
    {
        return std::make_unique<TransportSerial>(largestPacket, receiveSlots, sendSlots);
    }
    catch (const std::system_error& error)
    {
        PRINT_channelmessage(PrintChannel::connection, "TransportCreateSerial - %s\n", error.what());
        return nullptr;
    }
}

int TransportSerial::resolve(std::string_view name, std::string& text, std::string_view separator)
{
    if (name.empty())
        return kTransportNoName;
    text = name;
    if (name != "localhost")
        return 1;
    text.clear();
    for (const std::string_view port : kSerialNames)
        if (SERIAL_open(serialDevice(port)))
            text.append(text.empty() ? "" : separator).append(port);
    return 1;
}

int TransportSerial::listen(std::string_view address)
{
    return open(address, State::listening);
}

int TransportSerial::connect(std::string_view address)
{
    return open(address, State::connecting);
}

int TransportSerial::listen(std::unique_ptr<SerialPort> port)
{
    return open(std::move(port), State::listening);
}

int TransportSerial::connect(std::unique_ptr<SerialPort> port)
{
    return open(std::move(port), State::connecting);
}

// The state is tested here so that a busy transport does not open a device, and again in the other
// open(), since the lock is free while the device is being opened.
int TransportSerial::open(std::string_view address, State state)
{
    const std::string_view name = address.substr(0, address.find(':'));
    const auto format = readFormat(address.substr(std::min(name.size() + 1, address.size())));
    if (name.empty())
        return kTransportWrongState;
    if (!format)
        return kTransportBadAddress;
    {
        const std::lock_guard guard(m_lock);
        if (m_state != State::idle)
            return kTransportWrongState;
    }
    const std::string device = serialDevice(name);
    auto port = SERIAL_open(device, *format);
    if (!port)
    {
        PRINT_channelmessage(PrintChannel::connection, "TransportSerial - %.*s (%s): %s\n", int(name.size()),
                             name.data(), device.c_str(), std::strerror(errno));
        return kTransportNoDevice;
    }
    return open(std::move(port), state);
}

int TransportSerial::open(std::unique_ptr<SerialPort> port, State state)
{
    const std::lock_guard guard(m_lock);
    if (m_state != State::idle || m_port)
        return kTransportWrongState;
    m_received.clear();
    m_sending.clear();
    m_expected = SendWindow::kFirstNumber;
    m_missing = {};
    m_unconfirmedBytes = 0;
    // The lowest bit is set so that the number is never 0, with which handleFrame() would not
    // recognise the request. A listener has 0 until a request brings the number.
    m_session = state == State::connecting ? std::random_device()() | 1 : 0;
    startPort(std::move(port));
    m_lastSend = NetNow() - kSerialTouchInterval;
    m_state = state;
    return 0;
}

// What the port has sent and received before concerns no session.
void TransportSerial::startPort(std::unique_ptr<SerialPort> port)
{
    m_port = std::move(port);
    m_reader.clear();
    m_callWatch = {};
    m_outputSize = 0;
    // Silence is counted from here, or a resumed session could end at once for the time it was
    // suspended.
    m_lastFrame = NetNow();
    m_changed.notify_all();
}

// A connected side says goodbye, and the thread gets up to two seconds to send it. This returns
// only when the thread has closed the port, so the thread itself must not call it.
void TransportSerial::disconnect()
{
    std::unique_lock guard(m_lock);
    if (m_state == State::connected)
        writeFrame(kSerialGoodbye, m_session);
    else if (needsPort())
        dropOutput(); // requests that nobody has answered
    closePort(guard, State::idle);
}

bool TransportSerial::suspend()
{
    std::unique_lock guard(m_lock);
    if (m_state != State::connected)
        return false;
    dropOutput();
    closePort(guard, State::suspended);
    return true;
}

bool TransportSerial::resume(std::unique_ptr<SerialPort> port)
{
    const std::lock_guard guard(m_lock);
    if (m_state != State::suspended)
        return false;
    startPort(std::move(port));
    // The port is in place by now, as sendWaiting() writes to it. m_expected has been kept too, so
    // packets that the other machine repeats are known by their old numbers and ignored.
    m_sending.resendAll(); // what was on its way when the call dropped may be lost
    m_state = State::connected;
    sendWaiting();
    return true;
}

bool TransportSerial::hasLostCall()
{
    const std::lock_guard guard(m_lock);
    return m_port && m_callWatch.isOver(*m_port, NetNow());
}

TransportState TransportSerial::state()
{
    const std::lock_guard guard(m_lock);
    switch (m_state)
    {
    case State::connecting:
    case State::listening:
        return TransportState::connecting;
    case State::connected:
    case State::suspended:
        return TransportState::connected;
    case State::idle:
    case State::left:
        break;
    }
    return TransportState::idle;
}

// Returns 0 when the ring is full, otherwise the number of waiting packets, at least 1, so that
// success never looks like a full ring. An empty packet queues nothing and only asks: with 3
// waiting it returns 4, as queuing a fourth would.
int TransportSerial::send(std::span<const std::byte> packet, Delivery)
{
    const std::lock_guard guard(m_lock);
    if (m_state != State::connected && m_state != State::suspended)
        return kTransportWrongState;
    PacketRing& waiting = m_sending.packets();
    if (packet.empty())
        return waiting.count() + 1;
    if (waiting.full())
        return 0;
    if (packet.size() > std::size_t(waiting.largestPacket()))
        return kTransportTooLong;
    m_sending.push(packet, NetNow());
    if (m_state == State::connected)
        sendWaiting();
    return std::max(waiting.count(), 1);
}

int TransportSerial::peek(std::span<std::byte> buffer, NetTick* arrival)
{
    const std::lock_guard guard(m_lock);
    return m_received.empty() ? kTransportNothing : m_received.copyOldest(buffer, arrival);
}

int TransportSerial::receive(std::span<std::byte> buffer, NetTick* arrival)
{
    const std::lock_guard guard(m_lock);
    if (m_received.empty())
        return kTransportNothing;
    const int length = m_received.copyOldest(buffer, arrival);
    m_received.pop();
    return length;
}

TransportCounters TransportSerial::counters()
{
    const std::lock_guard guard(m_lock);
    return m_counters;
}

bool TransportSerial::needsPort() const
{
    return m_state == State::connecting || m_state == State::listening || m_state == State::connected;
}

// The thread may be waiting for the port, so only the thread itself closes it.
void TransportSerial::closePort(std::unique_lock<std::mutex>& guard, State state)
{
    m_state = state;
    m_changed.notify_all();
    // Waiting lets go of the lock, so that work() can see the new state, close the port in
    // flushAndClosePort() and wake this call. Without a port, as in a suspended session, it
    // returns at once.
    m_changed.wait(guard, [this] { return !m_port; });
}

void TransportSerial::work()
{
    std::unique_lock guard(m_lock);
    while (!m_ending)
    {
        if (!m_port)
        {
            m_changed.wait(guard);
            continue;
        }
        if (!needsPort())
        {
            flushAndClosePort(guard);
            continue;
        }
        keepInTouch();
        flushOutput();
        // The reference may be used without the lock because closing the port is left to this
        // thread. The state can change meanwhile, so it is tested again before reading.
        SerialPort& port = *m_port;
        const bool toWrite = m_outputSize > 0;
        guard.unlock();
        port.wait(kSerialWait, toWrite);
        guard.lock();
        if (needsPort())
            readPort();
    }
}

void TransportSerial::flushAndClosePort(std::unique_lock<std::mutex>& guard)
{
    const NetTick begin = NetNow();
    for (flushOutput(); (m_outputSize > 0 || m_port->hasUnsent()) && NetNow() - begin < kSerialFarewell;
         flushOutput())
    {
        guard.unlock();
        THREAD_sleep(1);
        guard.lock();
    }
    m_port.reset();
    m_changed.notify_all();
}

void TransportSerial::readPort()
{
    const std::span<std::byte> room = m_reader.room();
    const std::optional<std::size_t> count = m_port->read(room);
    if (!count)
    {
        PRINT_channelmessage(PrintChannel::connection, "TransportSerial - the device is gone\n");
        dropOutput();
        m_state = State::left;
        return;
    }
    m_callWatch.addReceived(room.first(*count), NetNow());
    m_counters.bytesReceived += std::uint32_t(*count);
    m_reader.add(*count);
    while (const auto frame = m_reader.next())
        handleFrame(*frame);
}

void TransportSerial::handleFrame(const SerialFrame& frame)
{
    const bool request = frame.sequence == kSerialRequest && frame.acknowledgement != 0;
    if (m_state == State::listening && request)
    {
        // The same frame goes on to the test for a request of this session below and gets its
        // reply there. If the reply is lost, the repeated request is answered in the same place.
        m_session = frame.acknowledgement;
        m_state = State::connected;
    }
    m_lastFrame = NetNow();
    const bool ofSession = frame.acknowledgement == m_session;
    if (m_state == State::connecting && frame.sequence == kSerialReply && ofSession)
        m_state = State::connected;
    if (m_state != State::connected)
        return;
    if (request && ofSession)
        writeFrame(kSerialReply, m_session);
    else if (request || (frame.sequence == kSerialGoodbye && ofSession))
        m_state = State::left; // a request with another number means that the other machine has started anew
    else if (frame.sequence == kSerialResend)
    {
        // Asking for number 12 confirms everything up to 11, so those packets leave the window
        // first and the repeat begins with 12.
        m_sending.acknowledge(frame.acknowledgement - 1);
        m_sending.resendAll();
        sendWaiting();
    }
    else if (frame.sequence >= SendWindow::kFirstNumber)
        handlePacket(frame);
}

void TransportSerial::handlePacket(const SerialFrame& frame)
{
    // Comes before the packet can be refused, because a frame's confirmation counts even if there
    // is no room for its packet.
    m_sending.acknowledge(frame.acknowledgement);
    // Without room for them, packets count as lost. A longer one than the ring takes is none of ours.
    if (m_received.full() || frame.packet.size() > std::size_t(m_received.largestPacket()))
        return;
    // Only the next number is taken. With 7 expected, a 6 is a repeat and is ignored, while a 9
    // shows a gap and may bring a request from 7 on; so does an empty frame with the number 8. The
    // signed difference keeps this order when numbers wrap round.
    if (frame.sequence == m_expected && !frame.packet.empty())
    {
        m_received.push(frame.packet, NetNow());
        ++m_expected;
        m_missing.end(NetNow());
        m_unconfirmedBytes += int(frame.packet.size());
        if (m_unconfirmedBytes >= SendWindow::kBytes / 2)
            writeConfirmation(); // else the other machine would have to stop
    }
    else if (std::int32_t(frame.sequence - m_expected) > 0 &&
             m_missing.isToBeRequested(frame.sequence, !frame.packet.empty(), NetNow()))
        writeFrame(kSerialResend, m_expected);
}

void TransportSerial::keepInTouch()
{
    const NetTick now = NetNow();
    if (m_state == State::connected && now - m_lastFrame > kSerialLongestSilence)
    {
        writeFrame(kSerialGoodbye, m_session);
        m_state = State::left;
        return;
    }
    if (m_state == State::connected)
        sendWaiting();
    if (now - m_lastSend < kSerialTouchInterval)
        return;
    if (m_state == State::connecting)
        writeFrame(kSerialRequest, m_session);
    else if (m_state == State::connected)
        writeConfirmation();
}

// A frame without a packet. Its number, that of the next packet, tells the other machine whether it lacks
// one.
void TransportSerial::writeConfirmation()
{
    // With 20 as the next number and 17 to 19 unsent, this gives 17, so that the other machine
    // does not miss packets that have not left yet.
    writeFrame(m_sending.nextNumber() - std::uint32_t(m_sending.unsent()), m_expected - 1);
}

void TransportSerial::sendWaiting()
{
    PacketRing& packets = m_sending.packets();
    for (int bytes = m_sending.bytesOnTheWay(); m_sending.unsent() > 0; m_sending.markSent(1))
    {
        const int next = m_sending.onTheWay();
        bytes += int(packets[next].length);
        // The window limits the bytes under way, but the first packet goes whatever its size, or
        // one larger than the window would block the queue for good. A frame that finds no room in
        // m_output stays unsent and is tried again from keepInTouch().
        if ((next > 0 && bytes > SendWindow::kBytes) ||
            !writeFrame(packets[next].number, m_expected - 1, packets.bytes(next)))
            return;
        m_counters.packetsRepeated += next < m_sending.everSent();
    }
}

// False if too much is waiting already.
bool TransportSerial::writeFrame(std::uint32_t sequence, std::uint32_t acknowledgement,
                                 std::span<const std::byte> packet)
{
    const std::size_t size =
        SERIALFRAME_write(std::span(m_output).subspan(m_outputSize), {sequence, acknowledgement, packet});
    if (size == 0)
        return false;
    m_outputSize += size;
    m_counters.bytesSent += std::uint32_t(size);
    m_lastSend = NetNow();
    // Frames numbered like packets carry m_expected - 1 and so confirm all that has arrived;
    // requests, replies and the other words do not reset the count.
    if (sequence >= SendWindow::kFirstNumber)
        m_unconfirmedBytes = 0;
    flushOutput();
    return true;
}

// The port may take only a part. If it takes 60 of 100 bytes, the other 40 move to the front and
// m_outputSize becomes 40, so that the next frame is written right behind them.
void TransportSerial::flushOutput()
{
    const std::size_t written = m_port->write(std::span(m_output).first(m_outputSize));
    std::copy(m_output.begin() + written, m_output.begin() + m_outputSize, m_output.begin());
    m_outputSize -= written;
}

// Without this, closing the port waits until the line has taken what is still to be sent.
void TransportSerial::dropOutput()
{
    m_outputSize = 0;
    m_port->purge();
}
