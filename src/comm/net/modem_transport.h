// The transport over the telephone. The modem at the device that the setting MODEM names places or answers
// the call, and a serial transport carries the packets. When the call drops, the machine that placed it dials
// again, the other waits for it, and the packets go on where they stopped.
//
// The address is the device's number or name, for a call with a colon and the telephone number: "0:555 0123".
#pragma once

#include "comm/net/modem_call.h"
#include "comm/net/serial_transport.h"

class TransportModem : public Transport
{
public:
    TransportModem(ModemDevice modem, int largestPacket, int receiveSlots, int sendSlots);
    ~TransportModem() override;

    std::string_view kind() const override { return "TAPI"; }
    // "localhost" gives the modem's name, and that name the number of the device.
    int resolve(std::string_view name, std::string& text, std::string_view separator) override;
    int listen(std::string_view address) override;
    int connect(std::string_view address) override;
    void stopListening() override { disconnect(); }
    void disconnect() override;
    TransportState state() override;
    int send(std::span<const std::byte> packet, Delivery delivery) override
    {
        return m_serial.send(packet, delivery);
    }
    int peek(std::span<std::byte> buffer, NetTick* arrival) override
    {
        return m_serial.peek(buffer, arrival);
    }
    int receive(std::span<std::byte> buffer, NetTick* arrival) override
    {
        return m_serial.receive(buffer, arrival);
    }
    void setEventCallback(EventCallback) override {} // does nothing, as with a serial line
    TransportCounters counters() override { return m_serial.counters(); }

private:
    enum class State
    {
        ready,
        dialling,
        waiting, // for a call
        connected,
        redialling, // after the call has dropped
        waitingAgain,
        failed
    };

    std::string modemName() const;
    int start(std::string_view device, std::string_view number, State state);

    void work(); // the thread's function; the others are called with the lock held
    void placeCall(std::unique_lock<std::mutex>& guard);
    void watchCall(std::unique_lock<std::mutex>& guard);

    const ModemDevice m_modem;
    TransportSerial m_serial;

    std::mutex m_lock;
    std::condition_variable m_changed; // there is a new order
    State m_state = State::ready;
    std::string m_number; // empty if this machine answers
    bool m_ending = false;
    std::atomic<int> m_order = 0; // changes with each disconnect; the thread then drops what it has begun

    std::thread m_thread;
};

// Null if the setting MODEM names no device.
std::unique_ptr<Transport> TransportCreateModem(int largestPacket, int receiveSlots, int sendSlots);
