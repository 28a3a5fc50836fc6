// Plays a cut-scene by its script's name, in the middle of a match.
#pragma once

#include "pres/cut_scene/engine.h"

namespace Lab
{

// Makes up what the scene is about: who has scored, fouled or been replaced, for that side and at that end.
// `end` is 1 for +z. Then starts the script. Returns false if there is none of that name.
bool stageScene(std::string_view script, int side, int end);

} // namespace Lab
