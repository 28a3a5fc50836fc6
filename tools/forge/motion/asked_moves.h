// The moves that the game asks for: content/motion/names.txt. They give the texts of moves their categories,
// and the build says what is missing.
#pragma once

#include "forge/motion/moves.h"

namespace Motion
{

struct AskedMove
{
    std::string name; // "*": any of the category
    Animation::ItemType type;
    int category = 0;
    bool later = false; // by a part of the game that is not built yet
};

std::vector<AskedMove> readAskedMoves(std::string_view text, std::string_view file);
std::vector<std::string> findMissing(std::span<const AskedMove> asked, std::span<const MoveText> moves,
                                     bool later);

} // namespace Motion
