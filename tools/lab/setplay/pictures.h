// Pictures of set plays. Each returns false if the file cannot be written.
#pragma once

#include "lab/setplay/rehearsal.h"

namespace Lab
{

// Draws every play of the library from above, with its runs.
bool drawAllSetPlays(Rehearsal& rehearsal, const std::string& file);
// Plays one and draws it as a film: from above, then the kick and the touch that follows it.
bool drawSetPlayFilm(Rehearsal& rehearsal, const Rehearsal::Start& start, const std::string& file);

} // namespace Lab
