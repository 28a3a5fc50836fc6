// The movie player's internal state. Hosts include player.h, not this file.
#pragma once

#include "kiv/display/input.h"
#include "kiv/display/registry.h"
#include "kiv/display/ring.h"
#include "kiv/host/movie_list.h"
#include "kiv/script/context.h"
#include "kiv/script/timers.h"

struct KivRuntime : KivHosted
{
    KivDisplayList levels;
    KivMovieList movies;
    std::uint32_t clock = 0; // milliseconds, advanced with each frame played

    KivActionRing ring;
    KivVector<KivDisplayPtr> newSprites; // sprites and buttons that are placed but not yet started
    KivRegistry buttons, listeners;
    KivInputState input;
    KivTimers timers;

    KivInterpreterContext script;
};

extern KivRuntime* KivRunning; // null before KivInitialize and after KivShutdown

inline KivRuntime& kiv()
{
    return *KivRunning;
}

// Returns the level with this number, creating an empty one if necessary.
KivDisplayObject& KivGetLevel(int number);
