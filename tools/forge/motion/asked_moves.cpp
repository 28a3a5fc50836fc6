/*
 * Reads the list of moves that the game asks for and compares it with the moves that exist. A line
 * holds a name, a type, an optional category and an optional "later", in this order; findMissing
 * then reports the unmet lines of one kind, later or not.
 */
#include "forge/motion/asked_moves.h"

#include "forge/motion/lines.h"

namespace Motion
{

// The position in this table is the ItemType's number, so "set" gives ItemType(3) and the order
// must follow the enum.
static constexpr std::string_view kTypeNames[] = {"-", "move", "-", "set", "-", "group", "list"};

std::vector<AskedMove> readAskedMoves(std::string_view text, std::string_view file)
{
    std::vector<AskedMove> all;
    Lines lines(text, file);
    while (lines.next())
    {
        AskedMove move{.name = lines.word(), .type = {}};
        const std::string type = lines.word();
        const auto known = std::find(std::begin(kTypeNames), std::end(kTypeNames), type);
        if (known == std::end(kTypeNames))
            lines.fail("\"" + type + "\" is neither move, set, group nor list");
        move.type = Animation::ItemType(known - std::begin(kTypeNames));
        if (lines.nextIsNumber())
            move.category = int(lines.number());
        move.later = lines.take("later");
        if (lines.more())
            lines.fail("does not end with \"" + lines.word() + "\"");
        all.push_back(move);
    }
    return all;
}

static bool isThere(const AskedMove& asked, std::span<const MoveText> moves)
{
    return std::any_of(moves.begin(), moves.end(),
                       [&](const MoveText& move)
                       {
                           // The type must agree in both cases. A move whose text states no
                           // category meets no "*" line, not even one of category 0.
                           return move.type == asked.type &&
                                  (asked.name == "*" ? move.category == asked.category
                                                     : move.name == asked.name);
                       });
}

std::vector<std::string> findMissing(std::span<const AskedMove> asked, std::span<const MoveText> moves,
                                     bool later)
{
    std::vector<std::string> missing;
    for (const AskedMove& move : asked)
        if (move.later == later && !isThere(move, moves))
            missing.push_back(move.name == "*" ? "any of category " + std::to_string(move.category)
                                               : move.name);
    return missing;
}

} // namespace Motion
