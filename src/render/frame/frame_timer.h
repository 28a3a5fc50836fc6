// Measures the time from one presented frame to the next. The renderer drives it.
#pragma once

void SGR_initFrameTimer();
void SGR_updateFrameTimer();

float SGR_getFrameTime(); // seconds that the last frame took
// Returns the rate of the frame before the last one, or 0 until there is such a frame.
float SGR_getFramesPerSecond();
constexpr int SGR_getTargetFrameRate()
{
    return 60;
}
