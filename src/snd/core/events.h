// Posting messages, starting events and setting variables, all of which are named in export tables
// (exports.h). Listeners are called at once, the most recently added first, with the global lock held.
#pragma once

#include "snd/core/exports.h"

#include <functional>

struct SndInstance;

struct SndSignal
{
    SndInstance* instance;                // the event's instance; null for messages and variables
    std::span<const std::int32_t> values; // the parameters, or the variable's value
};
// A listener's function. Listeners refer to it by number, because they are stored in file images. `context`
// is the listener's own value.
using SndCallback = std::function<void(const SndSignal& signal, std::uint32_t context)>;
std::uint32_t SND_addCallback(SndCallback callback);
void SND_removeCallback(std::uint32_t number);

// A node in a list of listeners. It must lie in the memory region (sound modules embed them), and is owned by
// whoever adds it.
struct SndListener
{
    Ref<SndListener> next, previous;
    std::uint32_t callback, context;
};
static_assert(sizeof(SndListener) == 16);

// A started event. It is reference-counted: its starter and each of its listeners hold a reference.
struct SndInstance
{
    Ref<SndExport> event;
    std::int32_t references;
    Ref<SndListener> onStart, onRelease;
};
static_assert(sizeof(SndInstance) == 16);

// Allocates event instances, which must lie in the memory region.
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

// A variable's listener is called with the current value when it is added, and then with each new value.
int SND_setVariable(SndHandle& variable, std::int32_t value);
int SND_addVariableListener(SndHandle& variable, SndListener& listener);
int SND_removeVariableListener(SndHandle& variable, SndListener& listener);

// An event's creators are called with each new instance, and attach their own listeners to it.
int SND_addEventCreator(SndHandle& event, SndListener& creator);
int SND_removeEventCreator(SndHandle& event, SndListener& creator);

struct SndStarted
{
    int result;
    SndInstance* instance; // null unless the result is 0
};
SndStarted SND_startEvent(SndHandle& event, std::span<const std::int32_t> parameters);
void SND_updateInstance(SndInstance* instance, std::span<const std::int32_t> parameters);
void SND_releaseInstance(SndInstance* instance); // drops the starter's reference; sounds may play on

void SND_retainInstance(SndInstance* instance);
void SND_dropInstance(SndInstance* instance);
void SND_addStartListener(SndInstance* instance, SndListener& listener);
void SND_removeStartListener(SndInstance* instance, SndListener& listener);
void SND_addReleaseListener(SndInstance* instance, SndListener& listener);
void SND_removeReleaseListener(SndInstance* instance, SndListener& listener);
