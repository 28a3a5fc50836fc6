/*
 * Checks a module set file in place, binds the names in it and registers a creator callback for
 * each event that binds. When such an event starts, the creator allocates a record and posts the
 * start and parameter messages. Listeners inside the record post later parameters and, on release,
 * the last message, after which the record is freed. A callback's 32-bit context is a Ref offset,
 * to the entry for the creator and to the record for the listeners. One set is current at a time,
 * and s_set changes under the global lock.
 */
#include "snd/module/module_set.h"

#include "snd/core/locks.h"
#include "system/print.h"

static SndModuleSet* s_set = nullptr;

// What a started event holds until it is released.
struct SetRecord
{
    Ref<SndSetEntry> entry;
    SndListener started, released;
};
static_assert(sizeof(SetRecord) == 36);

static std::span<SndSetEntry> entriesOf(SndModuleSet& set)
{
    return {set.entries.get(), set.count};
}

static void postParameters(const SndSignal& signal, std::uint32_t context)
{
    SetRecord& record = *Ref<SetRecord>::fromOffset(context);
    SND_postMessage(record.entry->messages[SndSetEntry::parameters], signal.values);
}

static void endRecord(const SndSignal& signal, std::uint32_t context)
{
    SetRecord* const record = Ref<SetRecord>::fromOffset(context).get();
    SND_postMessage(record->entry->messages[SndSetEntry::released], {});
    // Mirrors the condition in createSetRecord, which adds the start listener only for an entry
    // that uses the parameters message.
    if (record->entry->uses[SndSetEntry::parameters])
        SND_removeStartListener(signal.instance, record->started);
    // The listeners lie inside the record, so they must be off the instance before its memory is
    // freed.
    SND_removeReleaseListener(signal.instance, record->released);
    SND_getAllocator()->free(record);
}

static void createSetRecord(const SndSignal& signal, std::uint32_t context)
{
    static const std::uint32_t s_parameters = SND_addCallback(postParameters),
                               s_end = SND_addCallback(endRecord);
    SndSetEntry& entry = *Ref<SndSetEntry>::fromOffset(context);
    void* const memory = SND_getAllocator()->alloc(sizeof(SetRecord), alignof(SetRecord), UINT32_MAX);
    // Without a record there is nothing to hang the listeners on, so this start posts none of its
    // messages.
    if (!memory)
        return;
    auto* const record = ::new (memory) SetRecord{&entry, {}, {}};
    const std::uint32_t self = Ref<SetRecord>(record).offset();
    if (entry.uses[SndSetEntry::started])
        SND_postMessage(entry.messages[SndSetEntry::started], {});
    if (entry.uses[SndSetEntry::parameters])
    {
        SND_postMessage(entry.messages[SndSetEntry::parameters], signal.values);
        // The message above covers the values of this signal; the listener posts those of later
        // ones.
        record->started = {{}, {}, s_parameters, self};
        SND_addStartListener(signal.instance, record->started);
    }
    // Added even when the entry has no released message, because endRecord is also what frees the
    // record.
    record->released = {{}, {}, s_end, self};
    SND_addReleaseListener(signal.instance, record->released);
}

static bool isNamed(std::span<const std::byte> file, const SndSetName& name)
{
    // In the file a name is an offset from the file's start. It must lie inside and meet a zero
    // byte before the end, since it is later read as a C string.
    const std::size_t offset = name.name.offset();
    return offset < file.size() &&
           std::find(file.begin() + std::ptrdiff_t(offset), file.end(), std::byte(0)) != file.end();
}

static bool isGood(std::span<const std::byte> file)
{
    if (file.size() < sizeof(SndModuleSet) || !MEM_contains(file.data(), file.size()))
        return false;
    const auto& set = *reinterpret_cast<const SndModuleSet*>(file.data());
    const std::span entries(reinterpret_cast<const SndSetEntry*>(&set + 1), set.count);
    // The size test comes first, so no entry is read unless the whole table fits: a count of 2
    // takes 168 bytes behind the 16 of the header, hence a file of at least 184.
    return entries.size_bytes() <= file.size() - sizeof set &&
           std::ranges::all_of(entries,
                               [&](const SndSetEntry& entry)
                               {
                                   for (int i = 0; i < SndSetEntry::messageCount; ++i)
                                       if (entry.uses[i] && !isNamed(file, entry.messageNames[i]))
                                           return false;
                                   return isNamed(file, entry.eventName);
                               });
}

int SND_loadModuleSet(std::span<std::byte> file, std::string_view source)
{
    if (!isGood(file))
    {
        PRINT_message("SND_loadModuleSet - %.*s is damaged\n", int(source.size()), source.data());
        return SND_ERR_FAILED;
    }
    static const std::uint32_t s_created = SND_addCallback(createSetRecord);
    const std::lock_guard guard(SND_globalLock());
    s_set = reinterpret_cast<SndModuleSet*>(file.data());
    // isGood finds the table without this field, but entriesOf relies on it.
    s_set->entries = reinterpret_cast<SndSetEntry*>(s_set + 1);
    const auto nameOf = [&](const SndSetName& name) {
        return SndName{reinterpret_cast<const char*>(file.data()) + name.name.offset(), name.group, name.id};
    };
    for (SndSetEntry& entry : entriesOf(*s_set))
    {
        entry.event = {};
        std::ranges::fill(entry.messages, SndHandle());
        // An event that doesn't bind gets no creator, and the other entries still load.
        if (SND_bindEvent(entry.event, nameOf(entry.eventName)) < 0)
            continue;
        for (int i = 0; i < SndSetEntry::messageCount; ++i)
            if (entry.uses[i])
                SND_bindMessage(entry.messages[i], nameOf(entry.messageNames[i]));
        entry.creator = {{}, {}, s_created, Ref<SndSetEntry>(&entry).offset()};
        SND_addEventCreator(entry.event, entry.creator);
    }
    return SND_OK;
}

int SND_unloadModuleSet()
{
    if (!s_set)
        return SND_ERR_NOLISTENER;
    const std::lock_guard guard(SND_globalLock());
    for (SndSetEntry& entry : entriesOf(*s_set))
        SND_removeEventCreator(entry.event, entry.creator);
    s_set = nullptr;
    return SND_OK;
}
