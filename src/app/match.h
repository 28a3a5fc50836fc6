// A match from its entry to its end, with nothing of football in it: that joins the moments of
// shell/moments.h.
#pragma once

#include <cstdint>

void BE_enter();
void BE_run(); // until BE_exitReason says that the match is left
void BE_leave();

// How even the frames of a match were.
struct FramePace
{
    int steps = 0;
    std::uint64_t duration = 0, longestFrame = 0; // nanoseconds; a frame lasts from one picture to the next
};
const FramePace& BE_getpace(); // of the last match
