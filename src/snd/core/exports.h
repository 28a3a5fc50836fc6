// Messages, events and variables by name: what the game, the sound modules and the speech library know each
// other by. An export table is a file that lists them; it is used where it lies in memory.
//
// Whoever wants one keeps a handle and binds it. When the table goes, every handle to it finds out at its
// next use, and can be bound again.
#pragma once

#include "snd/core/result.h"
#include "system/ref.h"

#include <span>
#include <string_view>

struct SndListener;

// Records of the file. `name` is an offset there and a reference once the table is linked.
struct SndExport
{
    Ref<SndListener> listeners;
    Ref<const char> name;
    std::int32_t key; // id in the low half, above it the generation: a new one each time it is linked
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

// Lies in modules, too. One that is all 0 was never made.
struct SndHandle
{
    Ref<std::byte> object;
    std::int32_t generation = SND_ERR_STALE; // the object's key, or why there is none
};
static_assert(sizeof(SndHandle) == 8);

// Links a table, which must lie in the memory region, for binding. Refuses a damaged one with a message that
// names the source.
int SND_relocateExports(std::span<std::byte> image, std::string_view source);
void SND_unlinkExports(SndExportTable* table);

// A table of the name's group comes first, then any. SND_ERR_NOTFOUND leaves the handle as it was.
int SND_bindMessage(SndHandle& handle, const SndName& name);
int SND_bindEvent(SndHandle& handle, const SndName& name);
int SND_bindVariable(SndHandle& handle, const SndName& name);

// What a handle is bound to. Null, with the reason, when that has gone; the handle is unbound then.
template<class T>
struct SndBound
{
    T* object;
    int result;
};
SndBound<SndExport> SND_resolveExport(SndHandle& handle);
SndBound<SndVariable> SND_resolveVariable(SndHandle& handle);
