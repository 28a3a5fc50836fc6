// A save folder of its own for a test, with no profiles and no open documents.
#pragma once

#include "../file/folder.h"
#include "save/profiles.h"
#include "save/saved_files.h"
#include "system/settings.h"

struct SaveFolder : TestFolder
{
    SaveFolder() { VAR_setstring("SAVE_FOLDER", path("save")); }
    ~SaveFolder()
    {
        SAVE_waitForWrites();
        VAR_unset("SAVE_FOLDER");
        GUI::GuioStatus::Get() = {};
        GUI::GUIO::Get().problem = GUI::SaveProblem::none;
        GUI::ProfileManager::Get() = {};
    }
};
