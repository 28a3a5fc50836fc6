#include "shell/clock.h"

#include "platform/clock.h"
#include "shell/state.h"

static constexpr std::uint64_t kFrame = 1'000'000'000; // in parts

void FrameClock::advance(std::uint64_t now, bool running)
{
    if (running && m_last)
        m_parts = std::min(m_parts + (now - m_last) * m_framesPerSecond, m_framesPerSecond * kFrame);
    m_last = now;
    m_running = running;
}

int FrameClock::due() const
{
    return int(m_parts / kFrame);
}

void FrameClock::take()
{
    m_parts -= std::min(m_parts, kFrame);
}

void FrameClock::hold()
{
    m_parts = std::min(m_parts, kFrame);
}

void FrameClock::drop()
{
    m_parts %= kFrame;
}

std::int32_t FrameClock::fraction() const
{
    return std::int32_t(std::min(m_parts, kFrame) * 65536 / kFrame);
}

std::uint64_t FrameClock::next() const
{
    const std::uint64_t parts = m_running ? std::min(m_parts, kFrame) : 0;
    return m_last + (kFrame - parts + m_framesPerSecond - 1) / m_framesPerSecond;
}

static FrameClock s_clock;
static bool s_paused, s_linked;

void CLOCK_reset()
{
    s_clock = FrameClock(s_linked ? kLinkedStepsPerSecond : kFramesPerSecond);
    s_paused = false;
}

void CLOCK_setlinked(bool linked)
{
    s_linked = linked;
    s_clock = FrameClock(linked ? kLinkedStepsPerSecond : kFramesPerSecond);
}

bool CLOCK_islinked()
{
    return s_linked;
}

void CLOCK_tick()
{
    s_clock.advance(PLATFORM_nanoseconds(), !s_paused && !APP_focusLost);
}

FrameClock& CLOCK_get()
{
    return s_clock;
}

void CLOCK_pause()
{
    s_paused = true;
}

void CLOCK_resume()
{
    s_paused = false;
}

bool CLOCK_isPaused()
{
    return s_paused;
}
