// Callbacks for the moments when the player turns to another window or comes back. APP_focusLost (state.h)
// holds the present state.
#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

// The message pump calls them, on the main thread, whenever the window gains or loses the focus. They are
// added and removed by value.
using FocusCallback = void (*)(bool hasFocus);
inline std::vector<FocusCallback> APP_focusCallbacks;
void APP_reportFocus(bool hasFocus);

// For the link, which ends when its player is away for long or often. Any thread may read and clear it.
struct FocusLosses
{
    std::atomic<bool> isAway = false;
    std::atomic<bool> wasAway = false;    // since somebody cleared it
    std::atomic<int> count = 0;           // of losses, since somebody cleared it
    std::atomic<std::uint32_t> since = 0; // ticks at the latest loss
};
inline FocusLosses APP_focusLosses;
