// Film strips of the fouls of a whole match, in the game's own pictures.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Lab
{

enum class HomeSide
{
    computer,
    eagerPerson // a scripted person who tackles whoever has the ball
};

// Plays the match, draws six pictures of each foul it gives a free kick or a penalty for, and lists them.
// Returns false, with a message, if the match can't be shown or the file can't be written.
bool drawMatchFouls(const std::string& png, const std::vector<std::string>& settings, std::uint32_t seed,
                    HomeSide home);

} // namespace Lab
