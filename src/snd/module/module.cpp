/*
 * Loads a module into memory from the host, ties its objects to events, and runs a record's
 * program at every control tick until the record ends. SND_loadModule checks the file, registers
 * and moves the banks, then turns offsets into references, binds imports and hangs a creator on
 * each object's event. When such an event starts, createRecord copies the object's template into a
 * heap block and connects its slots as listeners, so that signals write straight into the words
 * the program reads. tickModules walks the list of all records, and SND_destroyRecord undoes what
 * createRecord did. The lists of modules and records are shared with the mixing thread, so
 * loading, removing, creating and counting take the mixer lock.
 */
#include "snd/module/module.h"

#include "snd/bank/bank.h"
#include "snd/core/heap.h"
#include "snd/core/library.h"
#include "snd/core/links.h"
#include "snd/core/locks.h"
#include "snd/module/blocks.h"
#include "snd/module/check.h"
#include "snd/module/services.h"
#include "snd/module/sound_slot.h"
#include "system/byte_order.h"
#include "system/print.h"

static Ref<SndModuleImage> s_modules;
static Ref<SndTicked> s_ticked; // the newest first
// The record tickModules visits next. It is not a local of the loop because SND_destroyRecord must
// move it on when it frees that very record.
static Ref<SndTicked> s_nextTicked;
static std::int32_t s_lastId = 0;

// Neither form of at() checks its offset. They rely on SND_findModuleFault having passed the file
// before it is linked.
template<class T>
static T& at(SndRecord& record, std::size_t offset)
{
    return *reinterpret_cast<T*>(reinterpret_cast<std::byte*>(&record) + offset);
}
template<class T>
static T& at(SndModuleImage& module, std::size_t offset)
{
    return *reinterpret_cast<T*>(reinterpret_cast<std::byte*>(&module) + offset);
}

// Slots have no table: each one's place follows from the sizes before it, and the sizes of
// parameter and message slots from their own counts. So the template must be in the record before
// the first walk. With a release slot, two variable slots and a parameter slot of 3 values, the
// slots lie at 24, 44, 72 and 100, and messages begin at 100 + 20 + 12 = 132.
template<class Function>
static void forEachSlot(SndRecord& record, const SndObject& object, Function function)
{
    std::size_t offset = sizeof record;
    if (object.hasReleaseSlot)
    {
        function(at<SndReleaseSlot>(record, offset));
        offset += sizeof(SndReleaseSlot);
    }
    for (int i = 0; i < object.variableSlots; ++i, offset += sizeof(SndVariableSlot))
        function(at<SndVariableSlot>(record, offset));
    if (object.hasParameterSlot)
    {
        auto& slot = at<SndParameterSlot>(record, offset);
        function(slot);
        offset += slot.size();
    }
    for (int i = 0; i < object.messageSlots; ++i)
    {
        auto& slot = at<SndMessageSlot>(record, offset);
        function(slot);
        offset += slot.size();
    }
}

// The listeners' functions. Each gets its slot as its context.
template<class Slot>
static std::uint32_t addSlotCallback(void (*receive)(Slot&, const SndSignal&))
{
    // The context is the slot's Ref offset, as Connector::set and linkObject store it, so Slot
    // here must be the type whose offset was stored.
    return SND_addCallback([receive](const SndSignal& signal, std::uint32_t context)
                           { receive(*Ref<Slot>::fromOffset(context), signal); });
}

template<class Slot>
static void copyValues(Slot& slot, const SndSignal& signal)
{
    // The shorter side decides. If a slot has room for 4 values and the signal brings 2, the last
    // two keep what they held before, at first the template's values; surplus values are dropped.
    std::copy_n(signal.values.begin(), std::min<std::size_t>(slot.count, signal.values.size()),
                slot.values());
}

static void createRecord(SndObject& object, const SndSignal& signal);

namespace
{

struct Callbacks
{
    // Here the "slot" is the object itself, since the creator listener belongs to the object and
    // not to a record.
    std::uint32_t created = addSlotCallback<SndObject>(createRecord);
    std::uint32_t released =
        addSlotCallback<SndReleaseSlot>([](SndReleaseSlot& slot, const SndSignal&) { slot.released = 1; });
    std::uint32_t changed = addSlotCallback<SndVariableSlot>(
        [](SndVariableSlot& slot, const SndSignal& signal) { slot.value = signal.values[0]; });
    std::uint32_t started = addSlotCallback<SndParameterSlot>(copyValues<SndParameterSlot>);
    std::uint32_t posted = addSlotCallback<SndMessageSlot>(
        [](SndMessageSlot& slot, const SndSignal& signal)
        {
            copyValues(slot, signal);
            // Set even when the message brings no values, so a program can tell its arrival from
            // the values alone.
            slot.received = 1;
        });
};

// Ties a new record to what it listens to.
class Connector
{
public:
    Connector(const Callbacks& callbacks, SndInstance* instance)
        : m_callbacks(callbacks), m_instance(instance)
    {
    }
    void operator()(SndReleaseSlot& slot) const
    {
        SND_addReleaseListener(m_instance, set(slot.listener, m_callbacks.released, slot));
    }
    void operator()(SndVariableSlot& slot) const
    {
        SND_addVariableListener(slot.variable, set(slot.listener, m_callbacks.changed, slot));
    }
    void operator()(SndParameterSlot& slot) const
    {
        SND_addStartListener(m_instance, set(slot.listener, m_callbacks.started, slot));
    }
    void operator()(SndMessageSlot& slot) const
    {
        SND_addMessageListener(slot.message, set(slot.listener, m_callbacks.posted, slot));
    }

private:
    template<class Slot>
    static SndListener& set(SndListener& listener, std::uint32_t callback, Slot& slot)
    {
        // The listener lies inside the slot and its context points back at the slot, so a
        // connected record must stay where it is until Disconnector has run.
        listener = {{}, {}, callback, Ref<Slot>(&slot).offset()};
        return listener;
    }
    const Callbacks& m_callbacks;
    SndInstance* const m_instance;
};

// Mirrors Connector call for call. It needs the same instance and the same handles in the slots as
// at connection, so nothing may change them while the record lives.
class Disconnector
{
public:
    explicit Disconnector(SndInstance* instance) : m_instance(instance) {}
    void operator()(SndReleaseSlot& slot) const { SND_removeReleaseListener(m_instance, slot.listener); }
    void operator()(SndVariableSlot& slot) const { SND_removeVariableListener(slot.variable, slot.listener); }
    void operator()(SndParameterSlot& slot) const { SND_removeStartListener(m_instance, slot.listener); }
    void operator()(SndMessageSlot& slot) const { SND_removeMessageListener(slot.message, slot.listener); }

private:
    SndInstance* const m_instance;
};

} // namespace

static const Callbacks& callbacks()
{
    // Built at the first call, which linkObject makes while the first module loads, and kept from
    // then on; every later record reuses the same callback numbers.
    static const Callbacks s_callbacks;
    return s_callbacks;
}

static void createRecord(SndObject& object, const SndSignal& signal)
{
    const std::lock_guard guard(SND_mixerLock());
    // The limit is for each object. With mostLive 2, a third start while two records live makes no
    // record, and the event gets no program from this object; a failed allocation ends the same
    // way.
    if (object.live >= object.mostLive)
        return;
    void* const memory = SND_heapAlloc(object.recordSize);
    if (!memory)
        return;
    // The copy comes first: the owner block and the links are written over it, and forEachSlot
    // reads the counts it brings.
    std::memcpy(memory, object.recordTemplate.get(), object.recordSize);
    auto& record = *static_cast<SndRecord*>(memory);
    at<SndOwner>(record, object.owner) = {&object, &record, signal.instance, 0};
    SND_linkFirst(object.records, record);
    record.ticked = {{}, {}, object.program, &record};
    // A tick walks from the newest record to older ones, so a record put at the front during a
    // tick lies behind the walk.
    SND_linkFirst(s_ticked, record.ticked);
    forEachSlot(record, object, Connector(callbacks(), signal.instance));
    ++object.live;
}

// Does nothing unless `destroy` is set, so callers can't end a record by accident. The owner block
// lies within the record, so after a real destruction the caller must touch neither.
void SND_destroyRecord(SndOwner& owner)
{
    if (!owner.destroy)
        return;
    SndRecord& record = *owner.record;
    SndObject& object = *owner.object;
    SND_unlink(object.records, record);
    // If the running program of A ends B, and B was next with C behind it, the walk goes on at C
    // instead of in freed memory.
    if (s_nextTicked.get() == &record.ticked)
        s_nextTicked = record.ticked.next;
    SND_unlink(s_ticked, record.ticked);
    // Must come before the block is freed, or a later signal would write into it.
    forEachSlot(record, object, Disconnector(owner.instance.get()));
    const std::uint32_t* const offsets = object.slotOffsets();
    for (int i = 0; i < object.soundSlots; ++i)
        SND_stopSoundSlot(at<SndSoundSlot>(record, offsets[i]));
    // Instance slots follow the sound slots in the offset table: with 2 sound slots, the first
    // instance slot is offsets[2]. An empty slot has nothing to release.
    for (int i = 0; i < object.instanceSlots; ++i)
        if (SndInstance* const instance =
                at<SndBlocks::InstanceBlock>(record, offsets[object.soundSlots + i]).instance.get())
            SND_releaseInstance(instance);
    --object.live;
    SND_heapFree(&record);
}

// Steps run strictly in order, with no jumps, so a program must hold a kEnd step or a destruction
// that takes effect.
static void runProgram(SndRecord& record, const SndStep* step)
{
    for (; step->operation != SndStep::kEnd; ++step)
    {
        const auto service = SndService(step->operation);
        std::int32_t result;
        // Destruction is handled here and not through SND_runService because the record is gone
        // afterwards: neither the next step nor a result may be touched. While `destroy` is 0, the
        // step goes through SND_runService like the others and the program continues.
        if (step->operation == SndStep::kCopy)
            result = at<std::int32_t>(record, step->operand);
        else if (service == SndService::destroyRecord && at<SndOwner>(record, step->operand).destroy)
            return SND_destroyRecord(at<SndOwner>(record, step->operand));
        else
            result = SND_runService(service, &at<std::byte>(record, step->operand));
        // Offset 0 is the record's own `next` link, never a place for a result, so it can stand
        // for "none".
        if (step->result)
            at<std::int32_t>(record, step->result) = result;
    }
}

// A program can destroy its own record, and by releasing an event it may wake others; new ones wait for the
// next tick.
static void tickModules()
{
    for (Ref<SndTicked> ticked = s_ticked; ticked; ticked = s_nextTicked)
    {
        // Read before the program runs, since the node may be freed by then.
        s_nextTicked = ticked->next;
        runProgram(*ticked->record, ticked->program.get());
    }
}

// Objects lie one behind another with differing sizes: one with 2 sound slots and 1 instance slot
// takes 60 + 4 * 3 = 72 bytes, so if it begins at 88 the next begins at 160.
template<class Function>
static void forEachObject(SndModuleImage& module, Function function)
{
    std::size_t offset = module.firstObject;
    for (int i = 0; i < module.objectCount; ++i)
    {
        auto& object = at<SndObject>(module, offset);
        offset += object.size();
        function(object);
    }
}

// The items follow a 32-bit count without a gap: for a list at 200 with items of 12 bytes, they
// begin at 204 and 216. The function gets a plain byte pointer and must read through it without
// assuming alignment.
template<class Function>
static void forEachItem(std::span<const std::byte> file, std::size_t list, std::size_t size,
                        Function function)
{
    const auto count = BYTES_readLittle<std::uint32_t>(&file[list]);
    for (std::size_t i = 0; i < count; ++i)
        function(&file[list + 4 + i * size]);
}

static void bindImport(SndModuleImage& module, const SndModuleImport& import)
{
    const auto* const name = &at<const std::byte>(module, import.name);
    const SndName wanted{reinterpret_cast<const char*>(name + 4),
                         std::int16_t(BYTES_readLittle<std::uint16_t>(name)),
                         std::int16_t(BYTES_readLittle<std::uint16_t>(name + 2))};
    auto& handle = at<SndHandle>(module, import.handle);
    // Clears what the file held there before the handle is bound.
    handle = {};
    switch (import.kind)
    {
    case SndModuleImport::Kind::variable:
        SND_bindVariable(handle, wanted);
        break;
    case SndModuleImport::Kind::event:
        SND_bindEvent(handle, wanted);
        break;
    case SndModuleImport::Kind::message:
        SND_bindMessage(handle, wanted);
        break;
    }
}

static void linkObject(SndModuleImage& module, SndObject& object)
{
    // Until now the Ref holds an offset from the start of the file; afterwards it refers into the
    // module's memory. That works just once for each place.
    const auto resolve = [&]<class T>(Ref<T>& place)
    { place = reinterpret_cast<T*>(&at<std::byte>(module, place.offset())); };
    resolve(object.program);
    resolve(object.recordTemplate);
    object.records = nullptr;
    object.live = 0;
    auto& recordTemplate = *reinterpret_cast<SndRecord*>(const_cast<std::byte*>(object.recordTemplate.get()));
    // Written into the template, so that createRecord's copy hands it to every record without
    // further work.
    for (int i = 0; i < object.soundSlots; ++i)
        at<SndSoundSlot>(recordTemplate, object.slotOffsets()[i]).module = &module;
    object.creator = {{}, {}, callbacks().created, Ref<SndObject>(&object).offset()};
    // Last, because from here on the event can call createRecord, which needs the program, the
    // template and the counters.
    SND_addEventCreator(object.event, object.creator);
}

static void linkModule(SndModuleImage& module, std::span<const std::byte> file, const SndModuleSource& source)
{
    SND_setShutdownHook(SndShutdownStep::modules, SND_removeAllModules);
    SND_addControlTick(tickModules);
    SND_linkFirst(s_modules, module);
    // Both lists are read from the file and not from the module, because they lie outside the
    // resident part and are not copied with it.
    forEachItem(file, module.pointers, 4,
                [&](const std::byte* place)
                {
                    auto& word = at<Ref<std::byte>>(module, BYTES_readLittle<std::uint32_t>(place));
                    word = &at<std::byte>(module, word.offset());
                });
    forEachItem(file, module.imports, sizeof(SndModuleImport),
                [&](const std::byte* place)
                {
                    SndModuleImport import;
                    std::memcpy(&import, place, sizeof import);
                    bindImport(module, import);
                });
    // Objects follow the imports because SND_addEventCreator needs a bound event, and records copy
    // their handles from the templates.
    forEachObject(module, [&](SndObject& object) { linkObject(module, object); });

    // Stays null without streams and also when the allocation fails; the module loads all the
    // same. The text is copied because the source only views the caller's string, and the copy
    // belongs to the module until SND_removeModule frees it.
    module.streamFile = nullptr;
    module.streamOffset = source.streamOffset;
    if (!source.streamFile.empty())
        if (auto* const text = static_cast<char*>(SND_heapAlloc(source.streamFile.size() + 1)))
        {
            *std::ranges::copy(source.streamFile, text).out = '\0';
            module.streamFile = text;
        }
}

static void unregisterBanks(const SndModuleImage& module)
{
    for (const std::int32_t bank : module.bankNumbers)
        if (bank >= 0)
            SND_unregisterBank(bank);
}

// Registers the banks where the file holds them. Returns 0 or an error.
static int registerBanks(SndModuleImage& module, std::span<std::byte> file, std::string_view name)
{
    // All are cleared before the first registration, so that unregisterBanks works after a partial
    // failure: if the first bank got 7 and the second failed, the numbers are 7 and -1, and just 7
    // is given back.
    for (std::int32_t& bank : module.bankNumbers)
        bank = -1;
    for (std::size_t i = 0; i < std::size(module.banks); ++i)
        if (const auto [offset, size] = module.banks[i]; offset)
        {
            const int result = SND_registerBank(file.subspan(offset, size), name);
            if (result < 0)
                return result;
            module.bankNumbers[i] = result;
        }
    return SND_OK;
}

int SND_loadModule(std::span<std::byte> file, const SndModuleSource& source,
                   const std::function<void*(std::size_t size, std::uint32_t hint)>& provideMemory)
{
    if (!SND_isStarted())
        return SND_ERR_NOTSTARTED;
    if (const char* const fault = SND_findModuleFault(file); *fault)
    {
        PRINT_message("SND_loadModule - %.*s %s\n", int(source.name.size()), source.name.data(), fault);
        return SND_ERR_FAILED;
    }
    auto& image = *reinterpret_cast<SndModuleImage*>(file.data());
    // The bank numbers are written into the header in the file, from where the copy below carries
    // them into the module's memory.
    if (const int result = registerBanks(image, file, source.name); result < 0)
    {
        unregisterBanks(image);
        return result;
    }
    // The banks are packed right behind the resident part: with 4096 resident bytes and banks of
    // 1000 and 500, the host is asked for 5596 bytes and the banks go to 4096 and 5096.
    const std::size_t size = image.residentSize + image.banks[0].size + image.banks[1].size;
    auto* const memory = static_cast<std::byte*>(provideMemory(size, image.memoryHint));
    if (!memory)
    {
        unregisterBanks(image);
        return SND_ERR_UNBOUND;
    }
    const std::lock_guard guard(SND_mixerLock());
    // If the host gives back the file's own memory, everything stays in place and the banks remain
    // where they were registered.
    if (memory != file.data())
    {
        std::memcpy(memory, file.data(), image.residentSize);
        std::byte* place = memory + image.residentSize;
        for (std::size_t i = 0; i < std::size(image.banks); ++i)
            if (image.bankNumbers[i] >= 0)
            {
                SND_moveBank(image.bankNumbers[i], place);
                place += image.banks[i].size;
            }
    }
    auto& module = *reinterpret_cast<SndModuleImage*>(memory);
    // Wraps to 1 instead of overflowing, so an id stays above 0 and can't be taken for an error.
    s_lastId = s_lastId == INT32_MAX ? 1 : s_lastId + 1;
    module.id = s_lastId;
    linkModule(module, file, source);
    return module.id;
}

int SND_removeModule(int id)
{
    if (!SND_isStarted())
        return SND_ERR_NOTSTARTED;
    const std::lock_guard guard(SND_mixerLock());
    Ref<SndModuleImage> module = s_modules;
    while (module && module->id != id)
        module = module->next;
    if (!module)
        return SND_ERR_BADHANDLE;
    forEachObject(*module,
                  [](SndObject& object)
                  {
                      // The creator goes first, so that no new record appears while the existing
                      // ones are ended.
                      SND_removeEventCreator(object.event, object.creator);
                      while (object.records)
                      {
                          auto& owner = at<SndOwner>(*object.records, object.owner);
                          // Without this SND_destroyRecord would return at once and the loop would
                          // never end; with it, each call unlinks the first record.
                          owner.destroy = 1;
                          SND_destroyRecord(owner);
                      }
                  });
    SND_heapFree(const_cast<char*>(module->streamFile.get()));
    // After the records, whose sound slots are stopped by now.
    unregisterBanks(*module);
    SND_unlink(s_modules, *module);
    if (!s_modules)
        SND_removeControlTick(tickModules);
    return SND_OK;
}

void SND_removeAllModules()
{
    // Takes no lock itself: each SND_removeModule locks, and unlinks the first module.
    while (s_modules)
        SND_removeModule(s_modules->id);
}

int SND_countRecords()
{
    const std::lock_guard guard(SND_mixerLock());
    int count = 0;
    // Each record has exactly one node in this list, whichever module it belongs to.
    for (Ref<SndTicked> ticked = s_ticked; ticked; ticked = ticked->next)
        ++count;
    return count;
}
