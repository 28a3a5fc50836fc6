// What happens to named objects: a message is posted, an event started, a variable set. Listeners hear of it
// at once, the latest added first, while the global lock is held.
#pragma once

#include "snd/core/exports.h"

#include <functional>

struct SndInstance;

struct SndSignal
{
    SndInstance* instance;                // of an event, else null
    std::span<const std::int32_t> values; // the parameters, or the variable's value
};
// A function for listeners. They hold its number, since they also lie in files; the context is theirs.
using SndCallback = std::function<void(const SndSignal& signal, std::uint32_t context)>;
std::uint32_t SND_addCallback(SndCallback callback);
void SND_removeCallback(std::uint32_t number);

// Lies in the memory region, in modules and their records too, and belongs to whoever adds it.
struct SndListener
{
    Ref<SndListener> next, previous;
    std::uint32_t callback, context;
};
static_assert(sizeof(SndListener) == 16);

// One that has started and is not yet released. Whoever listens to it holds it, too.
struct SndInstance
{
    Ref<SndExport> event;
    std::int32_t references;
    Ref<SndListener> onStart, onRelease;
};
static_assert(sizeof(SndInstance) == 16);

// Gives the memory of instances, which must lie in the region.
class SndAllocator
{
public:
    virtual void* alloc(std::size_t size, std::size_t alignment, std::uint32_t flags) = 0;
    virtual void free(void* block) = 0;

protected:
    ~SndAllocator() = default;
};
void SND_setAllocator(SndAllocator* allocator);
SndAllocator* SND_getAllocator(); // null when there is none

int SND_postMessage(SndHandle& message, std::span<const std::int32_t> parameters);
int SND_addMessageListener(SndHandle& message, SndListener& listener);
int SND_removeMessageListener(SndHandle& message, SndListener& listener);

// A variable's listener is told the value when it is added, then each new one.
int SND_setVariable(SndHandle& variable, std::int32_t value);
int SND_addVariableListener(SndHandle& variable, SndListener& listener);
int SND_removeVariableListener(SndHandle& variable, SndListener& listener);

// An event's creators are called with each new instance and attach to it what they do.
int SND_addEventCreator(SndHandle& event, SndListener& creator);
int SND_removeEventCreator(SndHandle& event, SndListener& creator);

struct SndStarted
{
    int result;
    SndInstance* instance; // null unless the result is 0
};
SndStarted SND_startEvent(SndHandle& event, std::span<const std::int32_t> parameters);
void SND_updateInstance(SndInstance* instance, std::span<const std::int32_t> parameters);
void SND_releaseInstance(SndInstance* instance); // the starter's; sounds may play on

void SND_retainInstance(SndInstance* instance);
void SND_dropInstance(SndInstance* instance);
void SND_addStartListener(SndInstance* instance, SndListener& listener);
void SND_removeStartListener(SndInstance* instance, SndListener& listener);
void SND_addReleaseListener(SndInstance* instance, SndListener& listener);
void SND_removeReleaseListener(SndInstance* instance, SndListener& listener);
