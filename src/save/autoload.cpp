#include "save/autoload.h"

#include "save/documents.h"
#include "save/picture_options.h"
#include "save/saved_files.h"
#include "shell/moments.h"
#include "shell/state.h"

#include <algorithm>

static AutoloadResult s_autoloadResult;

const AutoloadResult& SAVE_getAutoloadResult()
{
    return s_autoloadResult;
}

static void loadNewestFiles()
{
    std::vector<SavedFile> files = SAVE_list();
    // Profiles in the order in which they were made, which their names' numbers tell.
    std::ranges::stable_sort(files, {},
                             [](const SavedFile& file)
                             {
                                 return file.type == SaveType::profile
                                            ? std::pair(file.name.size(), file.name)
                                            : std::pair(std::size_t(0), std::string());
                             });
    bool squadsLoaded = false;
    for (const SavedFile& file : files)
    {
        const bool isSquads = !file.damaged && file.type == SaveType::rosters;
        const bool isProfile = file.damaged || file.type == SaveType::profile; // a damaged one is reported
        if ((!isProfile && !isSquads) || (isSquads && squadsLoaded))
            continue;
        const bool loaded = GUI::GUIO::Get().LoadFile(file.name);
        s_autoloadResult.refusedFiles += !loaded;
        squadsLoaded |= isSquads && loaded;
    }
}

void SAVE_autoload()
{
    SAVE_waitForWrites(); // a file that is being written would look like a leftover
    SAVE_removeLeftovers();
    s_autoloadResult = {.done = true};
    loadNewestFiles();
    GUI::ProfileManager& manager = GUI::ProfileManager::Get();
    const auto& profiles = manager.Profiles();
    if (!profiles.empty())
    {
        const auto last = std::ranges::max_element(profiles, {}, &GUI::UserProfile::lastUse);
        return manager.SetCurrent(int(last - profiles.begin()), false);
    }
    DOCUMENTS_addProfile({});
    GUI::GUIO::Get().SaveChanges();
}

// Saves everything if the program is ended by closing its window, since the open screen then has no chance to
// save its changes.
static void saveBeforeTheEnd()
{
    if (!FE_quitRequested)
        return;
    GUI::ProfileManager::Get().StoreLiveSettings();
    GUI::GUIO::Get().UpdateProfileEntry();
    GUI::GUIO::Get().SaveChanges(); // the end of the program waits for it
    PICTURE_saveOptions();
}

static const ShellStep kSaveAtTheEnd(FrontEndExit::menus, "saved files", saveBeforeTheEnd);
static const ShellStep kLoadSavedFiles(StartUp::savedFiles, "saved files", SAVE_autoload);
