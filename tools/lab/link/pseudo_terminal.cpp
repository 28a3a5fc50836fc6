/*
 * Opens the controlling end of a pseudo terminal, whose reads and writes don't block so that one
 * loop can serve several, and leaves the device end to programs.
 */
#include "lab/link/pseudo_terminal.h"

#include "system/print.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <termios.h>
#include <unistd.h>

namespace Lab
{

PseudoTerminal::PseudoTerminal() : m_descriptor(posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC))
{
    char name[64];
    termios line{};
    if (m_descriptor < 0 || grantpt(m_descriptor) < 0 || unlockpt(m_descriptor) < 0 ||
        ptsname_r(m_descriptor, name, sizeof name) != 0 || tcgetattr(m_descriptor, &line) < 0)
        ERROR_report("PseudoTerminal - %s\n", std::strerror(errno));
    cfmakeraw(&line); // else the system echoes what arrives before a program has opened the device
    tcsetattr(m_descriptor, TCSANOW, &line);
    m_device = name;
}

PseudoTerminal::~PseudoTerminal()
{
    close(m_descriptor);
}

std::optional<std::size_t> PseudoTerminal::read(std::span<std::byte> buffer)
{
    const ssize_t count = ::read(m_descriptor, buffer.data(), buffer.size());
    if (count >= 0)
        return std::size_t(count);
    // Linux reports EIO here once the last program has closed the device; other errors, such as
    // EAGAIN when nothing waits, count as zero bytes.
    return errno == EIO ? std::nullopt : std::optional<std::size_t>(0);
}

void PseudoTerminal::write(std::span<const std::byte> bytes)
{
    // A full buffer takes only part of the bytes or none, and the rest is dropped.
    [[maybe_unused]] const ssize_t written = ::write(m_descriptor, bytes.data(), bytes.size());
}

} // namespace Lab
