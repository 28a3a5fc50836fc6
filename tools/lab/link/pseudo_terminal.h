// A pair of connected ends: programs open its device like a serial port, and this object holds the other end.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>

namespace Lab
{

class PseudoTerminal
{
public:
    PseudoTerminal(); // ends the program if the system has none left
    ~PseudoTerminal();
    PseudoTerminal(const PseudoTerminal&) = delete;
    PseudoTerminal& operator=(const PseudoTerminal&) = delete;

    const std::string& device() const { return m_device; }
    // Returns the number of bytes that a program has sent, or nothing after it has closed the device.
    std::optional<std::size_t> read(std::span<std::byte> buffer);
    void write(std::span<const std::byte> bytes); // what a program leaves unread for too long is lost

private:
    int m_descriptor;
    std::string m_device;
};

} // namespace Lab
