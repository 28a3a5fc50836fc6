// Functions that scripts have called again and again: setInterval and clearInterval.
#pragma once

#include "kiv/value/objects.h"

struct KivTimer
{
    KivValuePtr function;      // null: free
    float interval, remaining; // milliseconds
};
using KivTimers = std::array<KivTimer, 64>;

// Returns the timer's number. If all timers are in use, returns a number that belongs to none.
KivValuePtr KivSetInterval(KivValue& self, KivArguments arguments);
KivValuePtr KivClearInterval(KivValue& self, KivArguments arguments);

void KivRunTimers(std::uint32_t milliseconds); // calls each once at most
void KivClearTimersOf(const KivMovie& movie);
