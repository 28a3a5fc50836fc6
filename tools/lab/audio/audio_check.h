#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Every sound event sounds as it should and leaves nothing behind; the crowd follows its intensity, makes
// room for the commentator and falls silent in a pause. Prints what is wrong.
bool checkEventSounds(const std::vector<std::string>& settings);

// Plays matches and tells how loud they are. With `strict` it fails if a kick or whistle is missing, a goal
// is not answered, the level is wrong, or the match went another way than without sound.
bool checkMatchSound(int matches, const std::vector<std::string>& settings, bool strict);

} // namespace Lab
