// A module set lets modules react to events through messages: it posts one message when an event starts, one
// with the event's parameters, and one when the event is released.
#pragma once

#include "snd/core/events.h"

struct SndSetName
{
    Ref<const char> name; // an offset in the file
    std::int16_t group, id;
};
static_assert(sizeof(SndSetName) == 8);

struct SndSetEntry
{
    enum Message
    {
        started,
        parameters,
        released,
        messageCount
    };
    SndHandle event;
    SndHandle messages[messageCount];
    SndListener creator;
    std::uint8_t uses[messageCount];
    std::byte unused;
    SndSetName eventName, messageNames[messageCount];
};
static_assert(sizeof(SndSetEntry) == 84);

struct SndModuleSet
{
    std::byte unused[10];
    std::uint16_t count;
    Ref<SndSetEntry> entries; // behind this header
};
static_assert(sizeof(SndModuleSet) == 16);

// Installs the set, whose file must lie in the memory region and stay there. Refuses a damaged one with a
// message that names the source.
int SND_loadModuleSet(std::span<std::byte> file, std::string_view source);
int SND_unloadModuleSet(); // SND_ERR_NOLISTENER when there is none
