// The saved file of the running competition. It is saved together with the profiles (save/saved_files.h).
#pragma once

#include "match/core/competition.h"

#include <string_view>

namespace TM
{

// Creates the file of a competition that has just begun, or renames the present one.
void openSeasonFile(CompetitionMode mode, std::string_view name);
void closeSeasonFile();
void noteSeasonChange();   // marks the competition for saving
void noteChangesOfMatch(); // marks the competition and the profiles for saving

} // namespace TM
