/*
 * Delivers messages, variable changes and event signals by walking listener lists and calling the
 * functions that the listeners name by number. Calls that take a handle resolve it first and pass
 * the error back if the export is gone. Starting an event allocates an instance with one reference
 * and tells the event's creators, which may attach listeners to it; updates and the release then
 * go to the instance's own lists. Dropping the last reference frees it.
 */
#include "snd/core/events.h"

#include "snd/core/links.h"
#include "snd/core/locks.h"

static std::deque<SndCallback> s_callbacks; // stay at their places while others are added
static SndAllocator* s_allocator = nullptr;

std::uint32_t SND_addCallback(SndCallback callback)
{
    const std::lock_guard guard(SND_globalLock());
    // Reuses the first emptied place: with 0, 1 and 2 in use and 1 removed, the next function gets
    // 1 and the one after it 3. If none is empty, the number is the old size.
    const auto free = std::ranges::find_if(s_callbacks, [](const SndCallback& known) { return !known; });
    const auto number = std::uint32_t(free - s_callbacks.begin());
    if (free == s_callbacks.end())
        s_callbacks.push_back(std::move(callback));
    else
        *free = std::move(callback);
    return number;
}

void SND_removeCallback(std::uint32_t number)
{
    const std::lock_guard guard(SND_globalLock());
    // Emptied and not erased, so that the other numbers stay valid. Listeners with this number
    // must be unlinked by now, since calling an empty std::function throws and SND_addCallback may
    // give the number to another function.
    s_callbacks[number] = nullptr;
}

// A listener may take itself off the list.
static void tell(Ref<SndListener> head, const SndSignal& signal)
{
    for (Ref<SndListener> listener = head; listener;)
    {
        const SndListener& heard = *listener;
        // Read before the call, since the listener may unlink itself and its memory may be gone
        // afterwards. It must not remove the listener after it, which is already chosen here.
        listener = heard.next;
        s_callbacks[heard.callback](signal, heard.context);
    }
}

void SND_setAllocator(SndAllocator* allocator)
{
    // Must stay the same while instances exist, because SND_dropInstance frees through the
    // allocator that is set then.
    s_allocator = allocator;
}

SndAllocator* SND_getAllocator()
{
    return s_allocator;
}

int SND_postMessage(SndHandle& message, std::span<const std::int32_t> parameters)
{
    const std::lock_guard guard(SND_globalLock());
    const auto [object, result] = SND_resolveExport(message);
    if (!object)
        return result;
    if (!object->listeners)
        return SND_ERR_NOLISTENER;
    tell(object->listeners, {nullptr, parameters});
    return SND_OK;
}

static int addTo(SndHandle& handle, SndListener& listener)
{
    const std::lock_guard guard(SND_globalLock());
    const auto [object, result] = SND_resolveExport(handle);
    if (object)
        SND_linkFirst(object->listeners, listener);
    return result;
}

static int removeFrom(SndHandle& handle, SndListener& listener)
{
    const std::lock_guard guard(SND_globalLock());
    const auto [object, result] = SND_resolveExport(handle);
    if (object)
        SND_unlink(object->listeners, listener);
    return result;
}

int SND_addMessageListener(SndHandle& message, SndListener& listener)
{
    return addTo(message, listener);
}

int SND_removeMessageListener(SndHandle& message, SndListener& listener)
{
    return removeFrom(message, listener);
}

int SND_addEventCreator(SndHandle& event, SndListener& creator)
{
    return addTo(event, creator);
}

int SND_removeEventCreator(SndHandle& event, SndListener& creator)
{
    return removeFrom(event, creator);
}

int SND_setVariable(SndHandle& variable, std::int32_t value)
{
    const std::lock_guard guard(SND_globalLock());
    const auto [object, result] = SND_resolveVariable(variable);
    if (object && object->value != value)
    {
        object->value = value;
        // The span refers to the variable itself, so if a listener sets another value, those after
        // it in this pass see the newer one.
        tell(object->listeners, {nullptr, {&object->value, 1}});
    }
    return result;
}

int SND_addVariableListener(SndHandle& variable, SndListener& listener)
{
    const std::lock_guard guard(SND_globalLock());
    const auto [object, result] = SND_resolveVariable(variable);
    if (object)
    {
        SND_linkFirst(object->listeners, listener);
        // Called under the same lock as the linking, so no change can fall between this value and
        // the next one told.
        s_callbacks[listener.callback]({nullptr, {&object->value, 1}}, listener.context);
    }
    return result;
}

int SND_removeVariableListener(SndHandle& variable, SndListener& listener)
{
    const std::lock_guard guard(SND_globalLock());
    const auto [object, result] = SND_resolveVariable(variable);
    if (object)
        SND_unlink(object->listeners, listener);
    return result;
}

SndStarted SND_startEvent(SndHandle& event, std::span<const std::int32_t> parameters)
{
    const std::lock_guard guard(SND_globalLock());
    const auto [object, result] = SND_resolveExport(event);
    if (!object)
        return {result, nullptr};
    if (!s_allocator)
        return {SND_ERR_UNBOUND, nullptr};
    void* const memory = s_allocator->alloc(sizeof(SndInstance), alignof(SndInstance), UINT32_MAX);
    if (!memory)
        return {SND_ERR_FAILED, nullptr};
    auto* const instance = ::new (memory) SndInstance{object, 1, {}, {}};
    tell(object->listeners, {instance, parameters});
    // The list was empty until the creators ran, so this reaches the listeners that they have just
    // attached.
    tell(instance->onStart, {instance, parameters});
    return {SND_OK, instance};
}

void SND_updateInstance(SndInstance* instance, std::span<const std::int32_t> parameters)
{
    const std::lock_guard guard(SND_globalLock());
    tell(instance->onStart, {instance, parameters});
}

void SND_releaseInstance(SndInstance* instance)
{
    const std::lock_guard guard(SND_globalLock());
    // The starter's reference is dropped only after this, so listeners that remove themselves
    // meanwhile don't free the instance.
    tell(instance->onRelease, {instance, {}});
    SND_dropInstance(instance);
}

void SND_retainInstance(SndInstance* instance)
{
    const std::lock_guard guard(SND_globalLock());
    ++instance->references;
}

void SND_dropInstance(SndInstance* instance)
{
    const std::lock_guard guard(SND_globalLock());
    if (--instance->references == 0)
        s_allocator->free(instance);
}

void SND_addStartListener(SndInstance* instance, SndListener& listener)
{
    const std::lock_guard guard(SND_globalLock());
    SND_linkFirst(instance->onStart, listener);
    SND_retainInstance(instance);
}

void SND_removeStartListener(SndInstance* instance, SndListener& listener)
{
    const std::lock_guard guard(SND_globalLock());
    // Unlinked first, because the drop may free the instance, which holds the head of the list.
    SND_unlink(instance->onStart, listener);
    SND_dropInstance(instance);
}

void SND_addReleaseListener(SndInstance* instance, SndListener& listener)
{
    const std::lock_guard guard(SND_globalLock());
    SND_linkFirst(instance->onRelease, listener);
    SND_retainInstance(instance);
}

void SND_removeReleaseListener(SndInstance* instance, SndListener& listener)
{
    const std::lock_guard guard(SND_globalLock());
    SND_unlink(instance->onRelease, listener);
    SND_dropInstance(instance);
}
