// forge chants TEXT FOLDER; the game's build makes data/audio/chants from content/sound/chants/songs.txt: a
// stream for each song, and the table that tells who sings it when.

#include "audio/crowd/chants.h"
#include "forge/forge.h"
#include "forge/sound/recipe.h"
#include "forge/sound/sound_stream.h"

#include <filesystem>
#include <sstream>

namespace fs = std::filesystem;

namespace Forge
{

namespace
{

constexpr int kGroups = 9;

struct Song
{
    std::string name;
    int category;
    std::vector<int> groups;
    SoundRecipe recipe;
    std::string text; // its lines, for the cache
};

// "0..8" or "1,4,7".
std::vector<int> readGroups(SoundLine& line)
{
    const std::string text = line.take("groups");
    std::vector<int> groups;
    if (text == "0..8")
        for (int group = 0; group < kGroups; ++group)
            groups.push_back(group);
    else
    {
        std::istringstream numbers(text);
        for (std::string number; std::getline(numbers, number, ',');)
            groups.push_back(int(line.number(number, 0, kGroups - 1)));
    }
    if (groups.empty())
        line.fail("a song needs groups that sing it");
    return groups;
}

std::vector<Song> readSongs(const std::string& text, const std::string& source)
{
    std::vector<Song> songs;
    std::istringstream lines(text);
    std::string words;
    for (int number = 1; std::getline(lines, words); ++number)
    {
        SoundLine line(words, source + ":" + std::to_string(number));
        if (line.kind.empty())
            continue;
        if (line.kind == "song")
        {
            if (line.name.empty() || line.name.size() > sizeof ChantRecord::file)
                line.fail("a song needs a name of up to 12 letters");
            const int category = int(line.takeNumber("category", 0, 0, int(ChantCategory::count) - 1));
            std::vector<int> groups = readGroups(line);
            songs.push_back({line.name, category, std::move(groups), SoundRecipe(line), ""});
        }
        else if (songs.empty() || !SoundRecipe::isPart(line.kind))
            line.fail("a line is a \"song\" or a part of one");
        else
            songs.back().recipe.add(line);
        line.finish();
        songs.back().text += words + "\n";
    }
    return songs;
}

void writeSongs(const Place& place, const std::string& folder, const std::vector<Song>& songs)
{
    std::vector<ChantRecord> table;
    for (const Song& song : songs)
        for (const int group : song.groups)
        {
            ChantRecord& record = table.emplace_back();
            record = {group, ChantRecord::ofGroup, std::int16_t(song.category), {}};
            std::ranges::copy(song.name, record.file);
        }
    place.write(folder + "chants.bin", std::as_bytes(std::span(table)));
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
    const Place source(text.has_parent_path() ? text.parent_path().string() : ".", "");
    writeSongs(Place("", arguments[1]), "",
               readSongs(source.readText(text.filename().string()), text.string()));
    return 0;
}

static const Format kChants = {.name = "chants",
                               .summary = "the fans' songs and who sings them: TEXT FOLDER",
                               .sources = {"content/sound/chants"},
                               .build = build,
                               .command = command};
static const Registration kRegistered(kChants);

} // namespace Forge
