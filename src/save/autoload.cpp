#include "save/autoload.h"

#include "save/documents.h"
#include "save/saved_files.h"
#include "shell/moments.h"

#include <algorithm>

static AutoloadResult s_autoloadResult;

const AutoloadResult& SAVE_getAutoloadResult()
{
    return s_autoloadResult;
}

static void loadNewestFiles()
{
    bool squadsLoaded = false;
    for (const SavedFile& file : SAVE_list())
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

// After "language", which chooses one for a player without a profile.
static const ShellStep kLoadSavedFiles(StartUp::frontEnd, "saved files", SAVE_autoload);
