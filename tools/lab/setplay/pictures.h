// Pictures of set plays. Each returns false if the file cannot be written.
#pragma once

#include "lab/setplay/rehearsal.h"

namespace Lab
{

// Draws every play of the library from above, with its runs.
bool drawAllSetPlays(Rehearsal& rehearsal, const std::string& file);
// Plays one and draws it as a film: from above, then the kick and the touch that follows it.
bool drawSetPlayFilm(Rehearsal& rehearsal, const Rehearsal::Start& start, const std::string& file);
struct Photographs
{
    int everyFrames = 8; // from one picture to the next after the kick
    int fromFrame = 0;   // after the kick
    bool close = false;  // of the chosen runner, in place of the game's own camera
};
// Plays one and writes a sheet of pictures as the game shows them: some before the kick, and a row of them
// after it. A person who takes it picks the first runner, or shoots.
bool photographSetPlay(Rehearsal& rehearsal, ShownMatch& shown, const Rehearsal::Start& start,
                       const Photographs& wanted, const std::string& file);

} // namespace Lab
