#include "platform/serial_port.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>
#include <utility>

namespace
{

constexpr std::pair<int, speed_t> kSpeeds[] = {
    {300, B300},       {600, B600},       {1200, B1200},     {2400, B2400},   {4800, B4800},
    {9600, B9600},     {19200, B19200},   {38400, B38400},   {57600, B57600}, {115200, B115200},
    {230400, B230400}, {460800, B460800}, {921600, B921600},
};

bool setFormat(int descriptor, const SerialFormat& format)
{
    termios line{};
    if (tcgetattr(descriptor, &line) < 0)
        return false;
    // Raw mode: otherwise the system translates line feeds, and the bytes 17 and 19 start and stop the line.
    cfmakeraw(&line);
    line.c_iflag &= ~tcflag_t(IXOFF | IXANY);
    line.c_cflag &= ~tcflag_t(CSTOPB | CRTSCTS);
    line.c_cflag |= CREAD | CLOCAL | HUPCL | (format.handshake ? CRTSCTS : 0);
    if (format.baud)
    {
        const auto* const speed = std::ranges::find(kSpeeds, format.baud, &std::pair<int, speed_t>::first);
        if (speed == std::end(kSpeeds))
        {
            errno = EINVAL;
            return false;
        }
        cfsetspeed(&line, speed->second);
    }
    return tcsetattr(descriptor, TCSANOW, &line) == 0;
}

} // namespace

std::unique_ptr<SerialPort> SERIAL_open(const std::string& device, const SerialFormat& format)
{
    // Without O_NONBLOCK, opening could wait for a modem's carrier.
    const int descriptor = open(device.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (descriptor < 0)
        return nullptr;
    // TIOCEXCL keeps other users' programs out; the lock also works against programs of the superuser.
    if (flock(descriptor, LOCK_EX | LOCK_NB) < 0 || !setFormat(descriptor, format) ||
        ioctl(descriptor, TIOCEXCL) < 0)
    {
        const int reason = errno;
        close(descriptor);
        errno = reason;
        return nullptr;
    }
    auto port = std::make_unique<SerialPort>(descriptor);
    port->purge();
    return port;
}

SerialPort::~SerialPort()
{
    if (hasUnsent())
        purge(); // else closing waits for a line that is stopped
    ioctl(m_descriptor, TIOCNXCL);
    close(m_descriptor);
}

std::optional<std::size_t> SerialPort::read(std::span<std::byte> buffer)
{
    const ssize_t count = ::read(m_descriptor, buffer.data(), buffer.size());
    if (count > 0)
        return std::size_t(count);
    if (count < 0 && (errno == EAGAIN || errno == EINTR))
        return 0;
    return std::nullopt;
}

std::size_t SerialPort::write(std::span<const std::byte> bytes)
{
    return std::size_t(std::max<ssize_t>(::write(m_descriptor, bytes.data(), bytes.size()), 0));
}

void SerialPort::wait(std::chrono::milliseconds atMost, bool toWrite)
{
    pollfd state{m_descriptor, short(toWrite ? POLLIN | POLLOUT : POLLIN), 0};
    poll(&state, 1, int(atMost.count()));
}

bool SerialPort::hasUnsent() const
{
    int bytes = 0;
    return ioctl(m_descriptor, TIOCOUTQ, &bytes) == 0 && bytes > 0;
}

void SerialPort::purge()
{
    tcflush(m_descriptor, TCIOFLUSH);
}

bool SerialPort::hasCarrier() const
{
    int lines = 0;
    return ioctl(m_descriptor, TIOCMGET, &lines) == 0 && lines & TIOCM_CAR;
}
