// Makes the two files of the players' motion: data/cmn/be/moai.viv, the archive of clips, and animlist.bin,
// the moves that play them. Says which moves the game will miss.

#include "forge/motion/bank.h"

namespace Motion
{

namespace
{

// What one run of compile gives: the bytes of both files, and the names that findMissing reports,
// once without and once with its last argument set. The names are already joined for printing, and
// an empty string means that there are none.
struct Compiled
{
    std::vector<std::byte> clips, moves;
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
    const Body body = readBody(place);
    std::vector<Recording> recordings = generateRecordings(place);
    // Has to come before the loop below, which moves the clips out of the recordings and leaves
    // them unfit for further use.
    const std::vector<std::byte> bank = compileMoves(moves, recordings, asked, body);
    std::vector<Clip> clips;
    for (Recording& recording : recordings)
        clips.push_back(std::move(recording.clip));
    return {encodeClips(body, clips), bank, listed(findMissing(asked, moves, false)),
            listed(findMissing(asked, moves, true))};
}

// Missing moves do not stop the build: both files are written first, then the names are printed.
// Those in missingLater are not mentioned here.
static void buildMoves(const Forge::Place& place)
{
    const Compiled motion = compile(place);
    place.write("data/cmn/be/moai.viv", motion.clips);
    place.write("data/cmn/be/animlist.bin", motion.moves);
    if (!motion.missing.empty())
        std::printf("forge moves: the game asks for moves that content/motion does not have: %s\n",
                    motion.missing.c_str());
}

// Compiles everything as a build does but writes no file. The first argument is the folder, by
// default the current one. The result is 1 when a move is missing; names in missingLater are
// printed but do not count.
static int check(std::span<const std::string> arguments)
{
    const Compiled bank = compile({arguments.empty() ? "." : arguments[0], ""});
    std::printf("missing: %s\n", bank.missing.empty() ? "nothing" : bank.missing.c_str());
    if (!bank.missingLater.empty())
        std::printf("\nnot needed yet: %s\n", bank.missingLater.c_str());
    return bank.missing.empty() ? 0 : 1;
}

static const Forge::Format kMoves = {
    .name = "moves",
    .summary = "makes clips and moves from content/motion; by hand, in the program's folder, "
               "lists the moves that are missing",
    .sources = {"content/motion"},
    .build = buildMoves,
    .command = check,
    .heavy = true};
// Constructed at program start, which is how the format becomes known without a call from here. It
// must stay below kMoves, because objects in a file are initialized from top to bottom.
static const Forge::Registration kMovesRegistration(kMoves);

} // namespace Motion
