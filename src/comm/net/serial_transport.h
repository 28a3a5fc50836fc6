// The transport over a serial line: a cable between two machines, or a modem's call (modem_transport.h).
// Frames with a checksum carry the packets (serial_frame.h). Whoever finds a number missing asks for a resend
// from there on.
//
// Addresses are "COM1" to "COM4", whose devices the settings of that name give. Behind a colon may follow,
// with commas between them, a baud rate and "+RTS" or "+CTS" for a line on which these two signals hold up
// whoever sends too fast: "COM2:57600,+RTS".
#pragma once

#include "comm/net/call_watch.h"
#include "comm/net/missing_packet.h"
#include "comm/net/send_window.h"
#include "comm/net/serial_frame.h"
#include "comm/net/transport.h"
#include "platform/serial_port.h"

#include <condition_variable>
#include <mutex>
#include <thread>

class TransportSerial : public Transport
{
public:
    TransportSerial(int largestPacket, int receiveSlots, int sendSlots);
    ~TransportSerial() override;

    std::string_view kind() const override { return "SERIAL"; }
    int resolve(std::string_view name, std::string& text, std::string_view separator) override;
    int listen(std::string_view address) override;
    int connect(std::string_view address) override;
    void stopListening() override { disconnect(); }
    void disconnect() override;
    TransportState state() override;
    int send(std::span<const std::byte> packet, Delivery delivery) override;
    int peek(std::span<std::byte> buffer, NetTick* arrival) override;
    int receive(std::span<std::byte> buffer, NetTick* arrival) override;
    // Does nothing: a game link over a serial line is updated by its own calls alone.
    void setEventCallback(EventCallback) override {}
    TransportCounters counters() override;

    // For a modem's call, whose port is open already.
    int listen(std::unique_ptr<SerialPort> port);
    int connect(std::unique_ptr<SerialPort> port);
    // The call has dropped: closes the port, but keeps the session. Packets can still be queued, and resume()
    // goes on with the first that the other machine lacks. Both return false if there is no such session.
    bool suspend();
    bool resume(std::unique_ptr<SerialPort> port);
    // Whether the modem says that the call is over.
    bool hasLostCall();

private:
    enum class State
    {
        idle,
        connecting,
        listening,
        connected,
        suspended,
        left // by the other machine, or after a long silence
    };

    int open(std::string_view address, State state);
    int open(std::unique_ptr<SerialPort> port, State state);
    void startPort(std::unique_ptr<SerialPort> port);
    void closePort(std::unique_lock<std::mutex>& guard, State state);

    void work(); // the thread's function; this and all that follow are called with the lock held
    bool needsPort() const;
    void flushAndClosePort(std::unique_lock<std::mutex>& guard);
    void readPort();
    void handleFrame(const SerialFrame& frame);
    void handlePacket(const SerialFrame& frame);
    void keepInTouch();
    void writeConfirmation();
    void sendWaiting();
    bool writeFrame(std::uint32_t sequence, std::uint32_t acknowledgement,
                    std::span<const std::byte> packet = {});
    void flushOutput();
    void dropOutput();

    std::mutex m_lock;
    std::condition_variable m_changed; // a port was opened or closed, or the transport ends
    State m_state = State::idle;
    bool m_ending = false;
    std::unique_ptr<SerialPort> m_port;

    std::uint32_t m_session = 0; // a random number that the connecting machine gives the connection
    PacketRing m_received;
    std::uint32_t m_expected = SendWindow::kFirstNumber; // the number of the next packet to be received
    MissingPacket m_missing;
    int m_unconfirmedBytes = 0; // received since the last frame that told the other machine so
    SendWindow m_sending;
    SerialFrameReader m_reader;
    CallWatch m_callWatch;
    std::array<std::byte, 2048> m_output; // frames that the port has not taken yet
    std::size_t m_outputSize = 0;
    NetTick m_lastSend = 0, m_lastFrame = 0;
    TransportCounters m_counters{};

    std::thread m_thread;
};

// Null if there can be no thread for it.
std::unique_ptr<Transport> TransportCreateSerial(int largestPacket, int receiveSlots, int sendSlots);
