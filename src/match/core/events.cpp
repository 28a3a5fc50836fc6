#include "match/core/events.h"

#include <array>

static std::array<std::array<EventHandler, 7>, kGameEvents> g_listeners{};

bool EVENT_register(GameEvent event, EventHandler handler)
{
    for (EventHandler& place : g_listeners[std::size_t(event)])
    {
        if (!place)
            place = handler;
        if (place == handler)
            return true;
    }
    return false;
}

void EVENT_post(GameEvent event, const EventPayload& payload)
{
    for (const EventHandler handler : g_listeners[std::size_t(event)])
    {
        if (!handler)
            return;
        handler(event, payload);
    }
}

void EVENT_clearAll()
{
    g_listeners = {};
}
