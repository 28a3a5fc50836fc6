/*
 * Takes the time between successive updates. The rate is computed before the new time is stored,
 * so it lags one frame behind.
 */
#include "render/frame/frame_timer.h"

#include "platform/clock.h"

namespace
{

struct FrameTimer
{
    std::uint64_t lastFrameEnd = 0; // nanoseconds
    float frameTime = 0, framesPerSecond = 0;
};
FrameTimer s_frameTimer;

} // namespace

void SGR_initFrameTimer()
{
    s_frameTimer = {PLATFORM_nanoseconds()};
}

void SGR_updateFrameTimer()
{
    const std::uint64_t now = PLATFORM_nanoseconds();
    if (s_frameTimer.frameTime > 0)
        s_frameTimer.framesPerSecond = 1 / s_frameTimer.frameTime;
    // The difference is taken in integers, since a float could not hold the clock's large values
    // exactly enough.
    s_frameTimer.frameTime = float(now - std::exchange(s_frameTimer.lastFrameEnd, now)) * 1e-9f;
}

float SGR_getFrameTime()
{
    return s_frameTimer.frameTime;
}

float SGR_getFramesPerSecond()
{
    return s_frameTimer.framesPerSecond;
}
