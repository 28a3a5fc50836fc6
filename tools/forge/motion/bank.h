// Compiles the texts of moves and the recordings that they play to the sequence bank.
#pragma once

#include "forge/motion/generate.h"
#include "forge/motion/moves.h"

namespace Motion
{

// A line of content/motion/names.txt: a move that the game asks for.
struct AskedMove
{
    std::string name; // "*": any of the category
    Animation::ItemType type;
    int category = 0;
    bool later = false; // by a part of the game that is not built yet
};
std::vector<AskedMove> readAskedMoves(std::string_view text, std::string_view file);

struct CompiledBank
{
    std::vector<std::byte> file;
    std::vector<std::string> missing, missingLater; // of the moves asked for
};
// Fails with file and line.
CompiledBank compileMoves(std::vector<MoveText> moves, std::span<const Recording> recordings,
                          std::span<const AskedMove> asked, const Body& body);

} // namespace Motion
