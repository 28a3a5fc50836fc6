// The scripts of a frame do not run where they are met: they wait in a ring, and run in its order once the
// timelines have moved. A frame's own come in the order in which they were met; handlers go before them.
#pragma once

#include "kiv/display/object.h"

#include <deque>

struct KivRingEntry
{
    std::uint32_t event; // the input word that caused it, for Key
    // Actions on a clip,
    const KivAction* actions = nullptr;
    KivScope target;
    // or a call.
    KivValuePtr self, function;
};
using KivActionRing = std::deque<KivRingEntry, KivAllocator<KivRingEntry>>;

void KivQueueActions(const KivAction* actions, KivDisplayObject& target, std::uint32_t event);
void KivQueueActionsFirst(const KivAction* actions, KivDisplayObject& target, std::uint32_t event);
void KivQueueCallFirst(KivValue& self, KivValue* function, std::uint32_t event); // null does nothing

// Until it is empty: what the scripts queue and what they place runs in the same pass.
void KivRunActions();
