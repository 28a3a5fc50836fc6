// Functions that scripts have called again and again: setInterval and clearInterval.
#pragma once

#include "kiv/value/objects.h"

struct KivTimer
{
    KivValuePtr function;      // null: free
    float interval, remaining; // milliseconds
};
using KivTimers = std::array<KivTimer, 64>;

// Gives the timer's number; with all in use, the one behind the last.
KivValuePtr KivSetInterval(KivValue& self, KivArguments arguments);
KivValuePtr KivClearInterval(KivValue& self, KivArguments arguments);

void KivRunTimers(std::uint32_t milliseconds); // calls each once at most
void KivClearTimersOf(const KivMovie& movie);
