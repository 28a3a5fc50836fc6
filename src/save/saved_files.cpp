#include "save/saved_files.h"

#include "file/paths.h"
#include "save/profiles.h"
#include "system/print.h"

#include <algorithm>

namespace GUI
{

GuioStatus& GuioStatus::Get()
{
    static GuioStatus status;
    return status;
}

bool GuioStatus::AddEntry(SaveType type, std::string_view fileName, std::u16string_view displayName,
                          std::uint64_t id)
{
    if (m_entries.size() == kMostEntries)
    {
        PRINT_message("GUI::GuioStatus::AddEntry - the list of saved files is full\n");
        return false;
    }
    m_entries.push_back({type, std::string(fileName), WideString(displayName), id});
    return true;
}

bool GuioStatus::AddEntryUtf8(SaveType type, std::string_view fileName, std::string_view displayName,
                              std::uint64_t id)
{
    return AddEntry(type, fileName, System::VornString::toWide(displayName), id);
}

SaveFileEntry* GuioStatus::Find(std::uint64_t id)
{
    const auto found = std::ranges::find(m_entries, id, &SaveFileEntry::id);
    return found != m_entries.end() ? &*found : nullptr;
}

const SaveFileEntry* GuioStatus::FindById(std::uint64_t id) const
{
    return const_cast<GuioStatus*>(this)->Find(id);
}

const SaveFileEntry* GuioStatus::FindFirst(SaveType type) const
{
    const auto found = std::ranges::find(m_entries, type, &SaveFileEntry::type);
    return found != m_entries.end() ? &*found : nullptr;
}

const SaveFileEntry* GuioStatus::FindLastSeason() const
{
    for (const SaveFileEntry& entry : m_entries | std::views::reverse)
        if (entry.type == SaveType::career || entry.type == SaveType::tournament)
            return &entry;
    return nullptr;
}

void GuioStatus::UpdateEntry(std::uint64_t id, std::u16string_view displayName, bool current)
{
    if (SaveFileEntry* const entry = Find(id))
    {
        entry->displayName = displayName;
        entry->current = current;
        entry->changes += !current;
    }
}

void GuioStatus::MarkChanged(SaveType type)
{
    for (SaveFileEntry& entry : m_entries)
        if (entry.type == type)
            UpdateEntry(entry.id, WideString(entry.displayName), false);
}

void GuioStatus::RemoveEntry(std::uint64_t id)
{
    std::erase_if(m_entries, [&](const SaveFileEntry& entry) { return entry.id == id; });
}

void GuioStatus::RemoveType(SaveType type)
{
    std::erase_if(m_entries, [&](const SaveFileEntry& entry) { return entry.type == type; });
}

GUIO& GUIO::Get()
{
    static GUIO guio;
    return guio;
}

std::string GUIO::GetUserFolder()
{
    return APP_getsavefolder() + "/user/";
}

void GUIO::SaveChanges()
{
    if (problem == SaveProblem::notWritten) // tried again now; any other one has still to be told
        problem = SaveProblem::none;
    for (SaveFileEntry& entry : GuioStatus::Get().m_entries)
    {
        const SaveFormat* const format = entry.current ? nullptr : SAVE_findFormat(entry.type);
        auto content = format ? format->pack(entry) : std::nullopt;
        if (!content)
            continue;
        if (entry.fileName.empty())
            entry.fileName = SAVE_findFreeName(format->fileStem);
        ++m_writing;
        SAVE_writeInBackground(entry.fileName, {entry.type, entry.displayName, entry.id, std::move(*content)},
                               [this, id = entry.id, changes = entry.changes](bool written)
                               {
                                   --m_writing;
                                   if (!written)
                                       problem = SaveProblem::notWritten;
                                   SaveFileEntry* const saved = GuioStatus::Get().Find(id);
                                   if (saved && saved->changes == changes)
                                       saved->current = written;
                               });
    }
}

bool GUIO::LoadFile(std::string_view fileName)
{
    const std::optional<SaveImage> image = SAVE_load(fileName);
    const SaveFormat* const format = image ? SAVE_findFormat(image->type) : nullptr;
    GuioStatus& status = GuioStatus::Get();
    const SaveFileEntry entry{image ? image->type : SaveType::profile, std::string(fileName),
                              image ? image->title : WideString(), image ? image->id : 0, true};
    if (!format || !format->load(entry, image->content))
    {
        problem = SaveProblem::refused;
        return false;
    }
    if (format->onlyOneOpen)
        status.RemoveType(entry.type);
    status.RemoveEntry(entry.id);
    if (status.m_entries.size() < GuioStatus::kMostEntries)
        status.m_entries.push_back(entry);
    return true;
}

bool GUIO::DeleteFile(std::string_view fileName)
{
    GuioStatus& status = GuioStatus::Get();
    SAVE_waitForWrites(); // or the file might come back
    if (!SAVE_delete(fileName))
    {
        problem = SaveProblem::notDeleted;
        return false;
    }
    std::erase_if(status.m_entries, [&](const SaveFileEntry& entry) { return entry.fileName == fileName; });
    return true;
}

void GUIO::UpdateProfileEntry()
{
    if (const UserProfile* const profile = ProfileManager::Get().Current())
        GuioStatus::Get().UpdateEntry(profile->id, profile->name, false);
}

void GUIO::ClearSeasonFlags()
{
    GuioStatus::Get().MarkChanged(SaveType::career);
    GuioStatus::Get().MarkChanged(SaveType::tournament);
}

} // namespace GUI
