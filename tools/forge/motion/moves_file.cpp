// Makes data/cmn/be/animlist.bin, and says which moves the game will miss in it.

#include "forge/motion/bank.h"

namespace Motion
{

namespace
{

struct Compiled
{
    std::vector<std::byte> file;
    std::string missing, missingLater; // names in a row
};

} // namespace

static std::string listed(std::span<const std::string> names)
{
    std::string all;
    for (const std::string& name : names)
        all += (all.empty() ? "" : ", ") + name;
    return all;
}

static Compiled compile(const Forge::Place& place)
{
    std::vector<MoveText> moves;
    for (const std::string& file : place.list("content/motion", ".moves"))
        readMoves(moves, place.readText(file), file);
    constexpr std::string_view kNames = "content/motion/names.txt";
    const std::vector<AskedMove> asked = readAskedMoves(place.readText(kNames), kNames);
    const std::vector<std::byte> file =
        compileMoves(moves, generateRecordings(place), asked, readBody(place));
    return {file, listed(findMissing(asked, moves, false)), listed(findMissing(asked, moves, true))};
}

static void build(const Forge::Place& place)
{
    const Compiled bank = compile(place);
    place.write("data/cmn/be/animlist.bin", bank.file);
    if (!bank.missing.empty())
        std::printf("forge moves: the game asks for moves that content/motion does not have: %s\n",
                    bank.missing.c_str());
}

static int check(std::span<const std::string> arguments)
{
    const Compiled bank = compile({arguments.empty() ? "." : arguments[0], ""});
    std::printf("missing: %s\n", bank.missing.empty() ? "nothing" : bank.missing.c_str());
    if (!bank.missingLater.empty())
        std::printf("\nnot needed yet: %s\n", bank.missingLater.c_str());
    return bank.missing.empty() ? 0 : 1;
}

static const Forge::Format kMoves = {.name = "moves",
                                     .summary =
                                         "compiles content/motion to the bank of moves; by hand, in the "
                                         "program's folder, lists the moves that are missing",
                                     .sources = {"content/motion"},
                                     .build = build,
                                     .command = check};
static const Forge::Registration kRegistered(kMoves);

} // namespace Motion
