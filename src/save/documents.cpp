/*
 * Keeps the profile manager and the list of saved files in step, with a profile and its entry
 * paired by id. Adding and choosing refresh entries, and removing deletes the file before the
 * records.
 */
#include "save/documents.h"

#include "save/saved_files.h"

bool DOCUMENTS_addProfile(GUI::UserProfile profile)
{
    GUI::ProfileManager& manager = GUI::ProfileManager::Get();
    GUI::GuioStatus& files = GUI::GuioStatus::Get();
    if (!manager.AddOrUpdate(std::move(profile)))
    {
        GUI::GUIO::Get().problem = GUI::SaveProblem::tooMany;
        return false;
    }
    const GUI::UserProfile& added = *manager.Current();
    // An entry that exists for this id is kept, so that the profile does not get a second one.
    if (!files.FindById(added.id))
        files.AddEntry(SaveType::profile, {}, added.name, added.id);
    files.UpdateEntry(added.id, added.name, false);
    return true;
}

void DOCUMENTS_chooseProfile(int index, bool storeCurrent)
{
    GUI::ProfileManager& manager = GUI::ProfileManager::Get();
    GUI::GUIO& guio = GUI::GUIO::Get();
    guio.UpdateProfileEntry(); // it keeps the options that have been in force
    manager.SetCurrent(index, storeCurrent);
    guio.UpdateProfileEntry(); // it remembers that it was used last
}

bool DOCUMENTS_removeProfile(int index)
{
    GUI::ProfileManager& manager = GUI::ProfileManager::Get();
    const GUI::UserProfile* const profile = manager.FindByIndex(index);
    if (!profile)
        return false;
    GUI::GuioStatus& files = GUI::GuioStatus::Get();
    const GUI::SaveFileEntry* const entry = files.FindById(profile->id);
    // The file goes first: if it cannot be deleted, entry and profile both stay. An entry without
    // a file name has nothing to delete.
    if (entry && !entry->fileName.empty() && !GUI::GUIO::Get().DeleteFile(std::string(entry->fileName)))
        return false;
    files.RemoveEntry(profile->id);
    manager.Remove(index);
    if (manager.Profiles().empty())
        DOCUMENTS_addProfile({});
    return true;
}
