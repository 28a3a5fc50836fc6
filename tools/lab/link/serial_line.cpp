/*
 * Moves bytes between two pseudo terminals at the pace of a baud rate, loses or damages some, and
 * delivers the rest after a delay.
 */
#include "lab/link/serial_line.h"

#include "platform/clock.h"

Lab::SerialLine::SerialLine(const LineFaults& faults, int direction)
    : m_faults(faults), m_underWay({.delay = faults.delay,
                                    .jitter = faults.jitter,
                                    .seed = faults.seed * 2 + std::uint32_t(direction)})
{
}

bool Lab::SerialLine::carry(PseudoTerminal& from, PseudoTerminal& to)
{
    constexpr double kLongestPause = 0.02; // seconds that a busy machine can make up for
    const std::uint64_t now = PLATFORM_nanoseconds();
    const double bytesPerSecond = m_faults.baud / 10.0;
    const double passed = double(now - std::exchange(m_lastTime, now)) * 1e-9;
    // A byte costs ten bits on the line, so 9600 baud earns 960 bytes a second, with at most 1 +
    // 19.2 saved up. The 1 lets a slow line reach a whole byte: 300 baud would otherwise stop at
    // 0.6. The cap also limits the first call, when m_lastTime was still 0.
    m_allowance = std::min(m_allowance + passed * bytesPerSecond, 1 + kLongestPause * bytesPerSecond);

    std::array<std::byte, 4096> buffer;
    const auto room = std::span(buffer).first(std::min(std::size_t(m_allowance), buffer.size()));
    const std::optional<std::size_t> count = room.empty() ? 0 : from.read(room);
    if (!count)
        return false;
    m_allowance -= double(*count);

    std::size_t arriving = 0;
    for (const std::byte byte : room.first(*count))
        if (!m_underWay.happens(m_faults.lost))
        {
            const bool flipped = m_underWay.happens(m_faults.damaged);
            // Surviving bytes move to the front of the same buffer, which works because arriving
            // never passes the byte being read.
            buffer[arriving++] = flipped ? byte ^ std::byte(1 << m_underWay.random()() % 8) : byte;
        }
    if (arriving > 0)
        m_underWay.addInOrder(Towards::host, room.first(arriving));
    m_underWay.deliver(0, [&](Towards, auto bytes) { to.write(bytes); });
    return true;
}
