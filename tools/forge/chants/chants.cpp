// forge chants TEXT FOLDER; the game's build makes data/audio/chants from content/sound/chants/songs.txt: a
// stream for each song, and the table that tells who sings it when.

#include "audio/crowd/chants.h"
#include "forge/forge.h"
#include "forge/sound/recipe.h"
#include "forge/sound/sound_stream.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace Forge
{

namespace
{

// readOwners spells the whole range as "0..8", so that text has to change together with this
// number.
constexpr int kGroups = 9;

struct Song
{
    std::string name;
    int category;
    std::vector<int> owners; // language groups; of a player's song the players' ids
    SoundRecipe recipe;
    std::string text; // its lines, for the cache
};

bool isOfPlayer(int category)
{
    return category == int(ChantCategory::ofPlayer);
}

// "groups=0..8", "groups=1,4,7", or for a player's song "players=20011,20029".
std::vector<int> readOwners(SoundLine& line, int category)
{
    const std::string text = line.take(isOfPlayer(category) ? "players" : "groups");
    // Players' ids may be as large as an int holds, while groups end at 8.
    const int last = isOfPlayer(category) ? INT32_MAX : kGroups - 1;
    std::vector<int> owners;
    // This is the one range that is understood, and it stands for all groups. Other texts are
    // split at commas.
    if (text == "0..8")
        for (int group = 0; group < kGroups; ++group)
            owners.push_back(group);
    else
        for (const std::string& number : splitAt(text, ','))
            owners.push_back(int(line.number(number, 0, last)));
    if (owners.empty())
        line.fail("a song needs groups that sing it, or players for whom it is");
    return owners;
}

std::vector<Song> readSongs(const std::string& text, const std::string& source)
{
    std::vector<Song> songs;
    for (SoundLine& line : readSoundLines(text, source))
    {
        if (line.kind == "song")
        {
            // The name becomes the stream's file name and is copied into ChantRecord::file, where
            // a name of full length leaves no room for a closing zero.
            if (line.name.empty() || line.name.size() > sizeof ChantRecord::file)
                line.fail("a song needs a name of up to 12 letters");
            const int category = int(line.takeNumber("category", 0, 0, int(ChantCategory::count) - 1));
            std::vector<int> owners = readOwners(line, category);
            songs.push_back({line.name, category, std::move(owners), SoundRecipe(line), ""});
        }
        else if (songs.empty() || !SoundRecipe::isPart(line.kind))
            line.fail("a line is a \"song\" or a part of one");
        else
            songs.back().recipe.add(line);
        line.finish();
        // The text gathers the "song" line and all its parts. writeSongs hands it to remember
        // along with the function that builds the stream, so whatever changes the sound has to be
        // in it.
        songs.back().text += line.written + "\n";
    }
    return songs;
}

void writeSongs(const Place& place, const std::string& folder, const std::vector<Song>& songs)
{
    std::vector<ChantRecord> table;
    // Each owner gets a record of its own, so a song with groups=1,4,7 takes three records that
    // name the same file. Within each kind the songs keep the order of the text.
    for (const auto kind : {ChantRecord::ofGroup, ChantRecord::ofPlayer}) // the players' come last
        for (const Song& song : songs)
            if (isOfPlayer(song.category) == (kind == ChantRecord::ofPlayer))
                for (const int owner : song.owners)
                {
                    ChantRecord& record = table.emplace_back();
                    record = {owner, kind, std::int16_t(song.category), {}};
                    std::ranges::copy(song.name, record.file);
                }
    place.write(folder + "chants.bin", std::as_bytes(std::span(table)));
    // Songs can be made side by side because each writes only the file of its own name, so names
    // must differ.
    forEachInParallel(
        songs.size(),
        [&](std::size_t i)
        {
            const Song& song = songs[i];
            place.write(folder + song.name + ".asf",
                        place.remember(song.text, [&] { return buildStream(song.recipe.make(song.name)); }));
        });
}

} // namespace

static void build(const Place& place)
{
    constexpr const char* kSource = "content/sound/chants/songs.txt";
    // The text is read to its end before writeSongs creates the first file.
    writeSongs(place, "data/audio/chants/", readSongs(place.readText(kSource), kSource));
}

static int command(std::span<const std::string> arguments)
{
    if (arguments.size() != 2)
    {
        std::printf("forge chants TEXT FOLDER\n");
        return 1;
    }
    const fs::path text = arguments[0];
    // "songs.txt" alone has no parent path, so "." takes its place.
    const Place source(text.has_parent_path() ? text.parent_path().string() : ".", "");
    // The place already starts at the output folder, so the prefix for the files is empty.
    writeSongs(Place("", arguments[1]), "",
               readSongs(source.readText(text.filename().string()), text.string()));
    return 0;
}

static const Format kChants = {.name = "chants",
                               .summary = "the fans' songs and who sings them: TEXT FOLDER",
                               .sources = {"content/sound/chants"},
                               .build = build,
                               .command = command};
// Has to come after kChants, since statics of one file are initialised in order and the
// registration takes the finished format.
static const Registration kRegistered(kChants);

} // namespace Forge
