#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Every sound event sounds as it should and leaves nothing behind; the crowd follows its intensity, makes
// room for the commentator and falls silent in a pause. Prints what is wrong.
bool checkEventSounds(const std::vector<std::string>& settings);

// Plays matches with their scenes, until somebody leaves the full-time screen. Kicks and whistles are heard
// at once, the ball rises out of the crowd, the crowd answers goals and saves, nothing clips, the end is not
// silent, and the match goes the same way as without sound.
bool checkMatchSound(int matches, const std::vector<std::string>& settings);

} // namespace Lab
