// Writes out what the texts of moves leave to the compiler: mirror images, and moves for clips that a group
// or a set names directly.
#pragma once

#include "forge/motion/generate.h"
#include "forge/motion/moves.h"

#include <map>

namespace Motion
{

using Recordings = std::map<std::string, const Recording*, std::less<>>;

// Afterwards every name in a row or a set is a move, and no move mirrors another.
void expandMoves(std::vector<MoveText>& moves, const Recordings& recordings);

} // namespace Motion
