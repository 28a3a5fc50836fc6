// All that the player knows between two calls of the host. Hosts use player.h, not this.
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
    std::uint32_t clock = 0; // milliseconds of the frames that were played

    KivActionRing ring;
    KivVector<KivDisplayPtr> newSprites; // and buttons: placed, but not started yet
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

// The level of this number; an empty one is made when there is none.
KivDisplayObject& KivGetLevel(int number);
