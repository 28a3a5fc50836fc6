/*
 * Links export tables that lie in file images and lets clients reach their entries through
 * handles. SND_relocateExports checks an image, turns its name offsets into references and puts
 * the table into a shared list, which the bind functions search by name and id. A handle keeps the
 * entry's address and key, and resolving it checks both against the linked tables, so a handle may
 * outlive its table. The global lock guards the list and the generation counter.
 */
#include "snd/core/exports.h"

#include "snd/core/links.h"
#include "snd/core/locks.h"
#include "system/print.h"

static Ref<SndExportTable> s_tables;
static std::int16_t s_generation = 0;

// What is wrong with an image, "" for a good one. Fills in where the lists lie.
static const char* layOut(std::span<std::byte> image)
{
    if (image.size() < sizeof(SndExportTable))
        return "is cut";
    if (!MEM_contains(image.data(), image.size()) || MEM_offsetof(image.data()) % 4)
        return "does not lie where its records can be referred to";
    auto* const table = reinterpret_cast<SndExportTable*>(image.data());
    auto* const messages = reinterpret_cast<SndExport*>(table + 1);
    SndExport* const events = messages + table->messageCount;
    auto* const variables = reinterpret_cast<SndVariable*>(events + table->eventCount);
    // The header takes 40 bytes, so 2 messages, 1 event and 3 variables need 40 + 24 + 12 + 48 =
    // 124 bytes.
    if (reinterpret_cast<std::byte*>(variables + table->variableCount) > image.data() + image.size())
        return "is cut";
    table->messages = messages;
    table->events = events;
    table->variables = variables;
    return "";
}

static bool isText(std::span<const std::byte> image, std::uint32_t offset)
{
    // The terminating zero must lie within the image, since the name is later read as a C string.
    return offset < image.size() &&
           std::find(image.begin() + offset, image.end(), std::byte(0)) != image.end();
}

template<class Entry>
static void link(std::span<std::byte> image, std::span<Entry> entries)
{
    for (Entry& entry : entries)
    {
        // Counts entries, not tables, and goes from 32767 back to 1. A key is therefore positive
        // and can't be mistaken for the negative error code of an unbound handle.
        s_generation = s_generation == INT16_MAX ? std::int16_t(1) : std::int16_t(s_generation + 1);
        entry.listeners = nullptr;
        // Until here the name is an offset into the image, so an image can be linked only once
        // after it is loaded.
        entry.name = reinterpret_cast<const char*>(image.data() + entry.name.offset());
        // Generation 3 and id 5 give 0x00030005; bind gets the id back by narrowing the key to 16
        // bits.
        entry.key = std::int32_t(s_generation) << 16 | (entry.key & 0xFFFF);
    }
}

static std::span<SndExport> messagesOf(SndExportTable& table)
{
    return {table.messages.get(), table.messageCount};
}
static std::span<SndExport> eventsOf(SndExportTable& table)
{
    return {table.events.get(), table.eventCount};
}
static std::span<SndVariable> variablesOf(SndExportTable& table)
{
    return {table.variables.get(), table.variableCount};
}

int SND_relocateExports(std::span<std::byte> image, std::string_view source)
{
    const std::lock_guard guard(SND_globalLock());
    std::string_view fault = layOut(image);
    auto* const table = reinterpret_cast<SndExportTable*>(image.data());
    const auto named = [&](const auto& entry) { return isText(image, entry.name.offset()); };
    // The lists can be read only if layOut found no fault. All names are checked before any is
    // linked, while they are still offsets.
    if (fault.empty() &&
        !(std::ranges::all_of(messagesOf(*table), named) && std::ranges::all_of(eventsOf(*table), named) &&
          std::ranges::all_of(variablesOf(*table), named)))
        fault = "has an entry without a name";
    if (!fault.empty())
    {
        PRINT_message("SND_relocateExports - %.*s %.*s\n", int(source.size()), source.data(),
                      int(fault.size()), fault.data());
        return SND_ERR_FAILED;
    }

    link(image, messagesOf(*table));
    link(image, eventsOf(*table));
    link(image, variablesOf(*table));
    SND_linkFirst(s_tables, *table);
    return SND_OK;
}

void SND_unlinkExports(SndExportTable* table)
{
    const std::lock_guard guard(SND_globalLock());
    SND_unlink(s_tables, *table);
}

template<class Entry>
static int bind(SndHandle& handle, const SndName& name, std::span<Entry> (*entriesOf)(SndExportTable&))
{
    const std::lock_guard guard(SND_globalLock());
    // The second pass covers all tables, the group's own included. Within a pass the table linked
    // last wins, because new tables go to the front.
    for (const bool anyGroup : {false, true})
        for (Ref<SndExportTable> table = s_tables; table; table = table->next)
            if (anyGroup || table->group == name.group)
                for (Entry& entry : entriesOf(*table))
                    if (std::int16_t(entry.key) == name.id && name.name == entry.name.get())
                    {
                        handle = {reinterpret_cast<std::byte*>(&entry), entry.key};
                        return SND_OK;
                    }
    return SND_ERR_NOTFOUND;
}

int SND_bindMessage(SndHandle& handle, const SndName& name)
{
    return bind(handle, name, messagesOf);
}

int SND_bindEvent(SndHandle& handle, const SndName& name)
{
    return bind(handle, name, eventsOf);
}

int SND_bindVariable(SndHandle& handle, const SndName& name)
{
    return bind(handle, name, variablesOf);
}

// Returns whether the entry lies in a table that is still linked. Only then may it be read: the memory of
// others may have been freed.
template<class Entry>
static bool isLinked(const Entry* entry, std::span<Entry> (*entriesOf)(SndExportTable&))
{
    // Compares addresses only, so an entry in freed memory isn't touched.
    for (Ref<SndExportTable> table = s_tables; table; table = table->next)
        if (const std::span<Entry> entries = entriesOf(*table);
            entry >= entries.data() && entry < entries.data() + entries.size())
            return true;
    return false;
}

template<class Entry>
static SndBound<Entry> resolve(SndHandle& handle, bool linked)
{
    // A handle found stale holds its error code here and keeps returning it until it is bound
    // again.
    if (handle.generation < 0)
        return {nullptr, handle.generation};
    if (!handle.object)
        return {nullptr, SND_ERR_UNBOUND};
    auto* const entry = reinterpret_cast<Entry*>(handle.object.get());
    // The address alone isn't enough: a table loaded later at the same place has entries with
    // other generations.
    if (linked && entry->key == handle.generation)
        return {entry, SND_OK};
    handle = {};
    return {nullptr, SND_ERR_STALE};
}

// Takes no lock, so the caller must hold the global one for as long as it uses the entry. Messages
// and events share a record type, and a handle to either resolves here.
SndBound<SndExport> SND_resolveExport(SndHandle& handle)
{
    const auto* const entry = reinterpret_cast<const SndExport*>(handle.object.get());
    return resolve<SndExport>(handle, isLinked(entry, messagesOf) || isLinked(entry, eventsOf));
}

SndBound<SndVariable> SND_resolveVariable(SndHandle& handle)
{
    const auto* const entry = reinterpret_cast<const SndVariable*>(handle.object.get());
    return resolve<SndVariable>(handle, isLinked(entry, variablesOf));
}
