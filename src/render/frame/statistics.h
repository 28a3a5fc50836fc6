// Samples the frame rate and the graphics library's counts once per rendered frame, and prints them in the
// top right corner of the screen. The match's render driver calls it.
#pragma once

#include <string_view>

// There are seven quantities with three counters each: the average since the reset ("aFPS"), the last frame
// ("FPS") and the average of the last complete block of 60 frames ("FPS60").
inline constexpr int kRenderCounters = 21;

enum class RenderStatsMode
{
    frameRate,
    frameRateAndPolygons,
    all
};

void RENDERSTATS_reset();
// Call it between the end of a frame and the start of the next.
void RENDERSTATS_update();
void RENDERSTATS_draw();

void RENDERSTATS_setMode(RenderStatsMode mode);
RenderStatsMode RENDERSTATS_getMode();
std::string_view RENDERSTATS_getName(int counter);
float RENDERSTATS_getValue(int counter);
