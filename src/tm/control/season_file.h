// The running competition as a document that is saved with the profiles (save/saved_files.h).
#pragma once

#include "tm/control/modes.h"

#include <string_view>

namespace TM
{

// Opens the document of a competition that has just started, or names the one that is open already.
void openSeasonFile(CompetitionMode mode, std::string_view name);
void closeSeasonFile();
void noteSeasonChange();   // the competition is to be saved
void noteChangesOfMatch(); // so are the profiles

} // namespace TM
