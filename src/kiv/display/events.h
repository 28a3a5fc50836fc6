// How an event reaches the scripts of a clip or button: the actions that it was placed with, and the
// functions that scripts have stored under names like "onKeyUp".
#pragma once

#include "kiv/display/object.h"

// Queues what the sprite has for this event. False when it has neither a handler for it nor any actions.
bool KivDispatchClipEvent(KivDisplayObject& object, std::uint32_t event, std::uint32_t word);

// Queues what the button has for this transition, starts its sound and runs the ring.
void KivButtonTransition(KivDisplayObject& object, std::uint32_t transition);

// To be called after a member was stored in a display object or removed from it, because it may be an event
// handler.
void KivUpdateHandlers(KivDisplayObject& object, const KivName& name, bool removing);
