// How long the taker of a restart waits for a human before he takes it by himself.
#pragma once

#include "match/core/hooks.h"
#include "system/settings.h"

// Returns the frames: those given, or 1500 in a match over a link.
inline int TASK_humanPatience(int frames)
{
    constexpr int linkedFrames = 1500;
    return MATCH_hooks.link.isActive() || VAR_getint("FORCE_ONLINE_BE_MODE") ? linkedFrames : frames;
}
