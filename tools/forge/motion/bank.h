// Compiles the texts of moves and the recordings that they play to the sequence bank.
#pragma once

#include "forge/motion/asked_moves.h"
#include "forge/motion/generate.h"

namespace Motion
{

// The moves that the texts leave to the compiler are added to them. Fails with file and line.
std::vector<std::byte> compileMoves(std::vector<MoveText>& moves, std::span<const Recording> recordings,
                                    std::span<const AskedMove> asked, const Body& body);

} // namespace Motion
