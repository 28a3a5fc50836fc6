/*
 * Holds waiting scripts in one queue and runs them from its front. An entry is either a function
 * call or actions on a clip; the actions are passed over if the clip's instance has changed since,
 * as its KivScope then gives null.
 */
#include "kiv/display/ring.h"

#include "kiv/display/timeline.h"
#include "kiv/host/runtime.h"
#include "kiv/script/calls.h"
#include "kiv/script/interpreter.h"

// Two frames may send a clip to each other for ever.
static constexpr std::size_t kMostEntries = 50'000;

// Limits both what waits and what runs in one pass; an entry beyond that is dropped with a report.
static bool hasRoom(std::size_t used)
{
    if (used >= kMostEntries)
        KivReport("a frame has too many scripts");
    return used < kMostEntries;
}

void KivQueueActions(const KivAction* actions, KivDisplayObject& target, std::uint32_t event)
{
    if (hasRoom(kiv().ring.size()))
        kiv().ring.push_back({event, actions, KivScope(target)});
}

void KivQueueActionsFirst(const KivAction* actions, KivDisplayObject& target, std::uint32_t event)
{
    if (hasRoom(kiv().ring.size()))
        kiv().ring.push_front({event, actions, KivScope(target)});
}

void KivQueueCallFirst(KivValue& self, KivValue* function, std::uint32_t event)
{
    if (function && hasRoom(kiv().ring.size()))
        kiv().ring.push_front({.event = event, .self = &self, .function = function});
}

static void run(const KivRingEntry& entry)
{
    kiv().script.event = entry.event;
    if (entry.function)
        KivCall(*entry.self, *entry.function);
    else if (KivDisplayObject* target = entry.target.get())
    {
        KivInterpret(entry.actions, *target);
        KivStartNewSprites();
    }
}

void KivRunActions()
{
    KivActionRing& ring = kiv().ring;
    const std::uint32_t event = kiv().script.event;
    for (std::size_t done = 0;; ++done)
    {
        // New sprites may queue scripts of their own, so the ring is tested again afterwards.
        if (ring.empty())
            KivStartNewSprites();
        if (ring.empty() || !hasRoom(done))
            break;
        // Taken out before it runs, for a script may put other entries at the front.
        const KivRingEntry entry = std::move(ring.front());
        ring.pop_front();
        run(entry);
    }
    ring.clear();
    kiv().script.event = event;
}
