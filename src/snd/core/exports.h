// Export tables name the messages, events and variables through which the game, the sound modules and the
// speech library talk to each other. A table is a file image and is used in place.
//
// A client binds a handle to a name. When the table is unlinked, the handle is found to be stale at its next
// use, and can be bound again.
#pragma once

#include "snd/core/result.h"
#include "system/ref.h"

#include <span>
#include <string_view>

struct SndListener;

// Records in the file. `name` is stored as an offset and becomes a reference when the table is linked.
struct SndExport
{
    Ref<SndListener> listeners;
    Ref<const char> name;
    std::int32_t key; // the id in the low 16 bits; above it a generation that changes with each linking
};
static_assert(sizeof(SndExport) == 12);

struct SndVariable
{
    Ref<SndListener> listeners;
    std::int32_t value;
    Ref<const char> name;
    std::int32_t key;
};
static_assert(sizeof(SndVariable) == 16);

struct SndExportTable
{
    std::byte unused[10];
    std::uint16_t messageCount, eventCount, variableCount;
    std::int16_t group;
    std::byte unused2[2];
    Ref<SndExport> messages, events;
    Ref<SndVariable> variables;
    Ref<SndExportTable> next, previous;
};
static_assert(sizeof(SndExportTable) == 40);

struct SndName
{
    std::string_view name;
    std::int16_t group, id;
};

// A handle to an export; sound modules embed them too. An all-zero handle has never been initialised.
struct SndHandle
{
    Ref<std::byte> object;
    std::int32_t generation = SND_ERR_STALE; // the export's key, or an error code while unbound
};
static_assert(sizeof(SndHandle) == 8);

// Links a table, which must lie in the memory region, for binding. Refuses a damaged one with a message that
// names the source.
int SND_relocateExports(std::span<std::byte> image, std::string_view source);
void SND_unlinkExports(SndExportTable* table);

// Searches the tables of the name's group first, then all others. On SND_ERR_NOTFOUND the handle is
// unchanged.
int SND_bindMessage(SndHandle& handle, const SndName& name);
int SND_bindEvent(SndHandle& handle, const SndName& name);
int SND_bindVariable(SndHandle& handle, const SndName& name);

// The export that a handle is bound to. If the export no longer exists, `object` is null, `result` is the
// error code, and the handle has been unbound.
template<class T>
struct SndBound
{
    T* object;
    int result;
};
SndBound<SndExport> SND_resolveExport(SndHandle& handle);
SndBound<SndVariable> SND_resolveVariable(SndHandle& handle);
