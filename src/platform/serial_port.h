// Serial ports: a cable to another machine, or a modem. All bytes pass as they are, 8 bits each with one stop
// bit and no parity.
#pragma once

#include <chrono>
#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>

struct SerialFormat
{
    int baud = 0;           // bits a second; 0 leaves the port's rate as it is
    bool handshake = false; // the lines RTS and CTS stop whoever sends too fast
};

class SerialPort
{
public:
    explicit SerialPort(int descriptor) : m_descriptor(descriptor) {}
    ~SerialPort(); // lowers the line DTR, at which a modem hangs up
    SerialPort(const SerialPort&) = delete;
    SerialPort& operator=(const SerialPort&) = delete;

    // Reads what has arrived and returns the number of bytes, or nothing if the device is gone.
    std::optional<std::size_t> read(std::span<std::byte> buffer);
    // Returns how many of the bytes the port took; it sends them in the background.
    std::size_t write(std::span<const std::byte> bytes);
    // Waits until bytes have arrived or, if `toWrite` is set, until the port takes more.
    void wait(std::chrono::milliseconds atMost, bool toWrite = false);
    bool hasUnsent() const; // bytes that the port took and has not sent yet
    void purge();           // forgets what has arrived and what is still to be sent

    // Returns whether the modem reports a carrier, that is, a connection with another modem. False also for
    // ports without that line.
    bool hasCarrier() const;

private:
    const int m_descriptor;
};

// Opens a device such as "/dev/ttyS0" for this program alone. Null, with the reason in `errno`, if that can't
// be done, or if the device can't send at that rate.
std::unique_ptr<SerialPort> SERIAL_open(const std::string& device, const SerialFormat& format = {});
