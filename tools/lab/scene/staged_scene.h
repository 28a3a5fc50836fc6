// Plays a cut-scene by its script's name, in the middle of a match.
#pragma once

#include "match/core/refs.h"
#include "pres/cut_scene/engine.h"

namespace Lab
{

struct StagedMoment
{
    PlayerRef subject;  // has scored, fouled, been replaced, or takes the kick
    PlayerRef opponent; // has been fouled
};
StagedMoment stagedMoment(); // the one that stageScene() made up last

// Makes up what the scene is about: who has scored, fouled or been replaced, for that side and at that end.
// `end` is 1 for +z. Then starts the script. Returns false if there is none of that name.
bool stageScene(std::string_view script, int side, int end);

} // namespace Lab
