// forge movie: every content/movies/NAME.movie becomes the archive data/gui/NAME.big, with the movie's two
// images, its shapes and its bitmaps. Every flag in content/flags becomes the movie flags/f<team>.

#include "file/archive.h"
#include "forge/db/db_source.h"
#include "forge/forge.h"
#include "forge/movie/archive.h"
#include "forge/movie/references.h"
#include "forge/paint/flags.h"
#include "forge/paint/script.h"
#include "forge/shape/shape.h"
#include "forge/sound/sound.h"
#include "gui/host/movie_files.h"

#include <filesystem>

namespace Forge::Movie
{

static const std::string kSoundsEnding = ".sounds";
static const std::string kFolder = "content/movies", kEnglish = "content/text/english.txt";

// Lays the meshes end to end, each as its head, its vertices and its indices, with no count, table
// or padding in between. The order here and the layout of the head's type are therefore the file's
// format.
static std::vector<std::byte> writeMeshes(std::span<const Mesh> meshes)
{
    std::vector<std::byte> file;
    for (const Mesh& mesh : meshes)
        for (const std::span<const std::byte> bytes :
             {std::as_bytes(std::span(&mesh.head, 1)), std::as_bytes(std::span(mesh.vertices)),
              std::as_bytes(std::span(mesh.indices))})
            std::ranges::copy(bytes, std::back_inserter(file));
    return file;
}

// A movie's sounds lie beside it, in NAME.sounds. Each is exported under its name, so that scripts can attach
// it. Returns the members for the archive.
static std::vector<ArchiveSource> addSounds(Parts& parts, const std::string& text, const std::string& movie)
{
    // A movie without sounds gets no characters, no exports and no members.
    if (text.empty())
        return {};
    const BankText bank = readBankText(text, movie + ".sounds", {});
    // Two leading words, the second of which counts the entries, then three words for each sound:
    // -1, its character and its index in the bank. Two sounds that become the characters 7 and 8
    // give 0, 2, -1, 7, 0, -1, 8, 1.
    std::vector<std::int32_t> table = {0, 0};
    for (std::size_t i = 0; i < bank.soundNames.size(); ++i)
    {
        const std::int32_t character = parts.add(KivSoundRecord());
        parts.exports.emplace_back(bank.soundNames[i], character);
        table.insert(table.end(), {-1, character, std::int32_t(i)});
        ++table[1];
    }
    // Members are named without the folder: "shop/cart" gives "cart". Without a slash rfind
    // returns npos, and npos + 1 is 0, so the whole name stays.
    const std::string name = movie.substr(movie.rfind('/') + 1);
    // Taken only now that the table is complete, since an insert may move its storage and leave
    // this view dangling.
    const auto bytes = std::as_bytes(std::span(table));
    return {{name + ".asf", buildBank(bank.samples, bank.sounds)},
            {name + "_lut", {bytes.begin(), bytes.end()}}};
}

static std::vector<std::byte> archiveWithSounds(const std::string& movie, const Sources& sources,
                                                const std::string& sounds)
{
    Parts parts = compile(movie, sources);
    // Must come before writeImages: it adds characters and exports to the parts, and the images
    // are made from those.
    const std::vector<ArchiveSource> soundMembers = addSounds(parts, sounds, movie);
    const auto [image, constants] = writeImages(parts);
    const std::string name = movie.substr(movie.rfind('/') + 1);
    std::vector<ArchiveSource> members = {{name + ".kiv", image}, {name + ".const", constants}};
    std::ranges::copy(soundMembers, std::back_inserter(members));
    // The mesh and bitmap members exist only when the movie has something to put in them.
    if (!parts.meshes.empty())
        members.push_back({name + ".mesh", writeMeshes(parts.meshes)});
    std::vector<NamedShape> bitmaps;
    // A bitmap's shape is named by its character number in decimal, so character 12 is the shape
    // "12".
    for (const auto& [character, picture] : parts.bitmaps)
        bitmaps.push_back({std::to_string(character), makeShape(picture, {.mips = true})});
    if (!bitmaps.empty())
        members.push_back({name + ".fsh", writeShapeFile(bitmaps)});
    std::vector<std::byte> archive = BIG_build(members);
    if (archive.empty())
        throw Error(movie + ": its archive cannot be made");
    return archive;
}

std::vector<std::byte> archiveOf(const std::string& movie, const Sources& sources)
{
    // Empty sound text makes addSounds add nothing, so movies made through here have no sound
    // members.
    return archiveWithSounds(movie, sources, "");
}

static std::vector<std::byte> flagArchive(const Place& place, const std::string& movie,
                                          const std::string& source)
{
    // Both readers ignore the name they are asked for: the text is one fixed line, and its picture
    // is the flag, painted at 256 by 256 and placed at 96 by 64.
    return archiveOf(
        movie, {.read = [](const std::string&) { return "picture(file: 'flag', width: 96, height: 64)"; },
                .readPicture =
                    [&](const std::string&) {
                        return paintSource(place, source, PictureSize{256, 256});
                    }});
}

static void build(const Place& place)
{
    const Sources sources = Sources::inFolder(place.sourcePath(kFolder), kFolder);
    std::map<std::string, std::string> flags; // from a flag's movie to the drawing that it shows
    // Team 12 gets the key "flags/f12". This is filled before the movies are checked, because they
    // may refer to flags that have no source of their own.
    for (const auto& [team, source] : listFlags(place))
        flags["flags/f" + std::to_string(team)] = source;
    Faults faults; // which `forge db` reports
    const LanguageSource english = readLanguage({kEnglish, place.readText(kEnglish)}, faults);
    const KnownNames known = {[&](int id) { return english.texts.contains(id); },
                              [&](const std::string& movie)
                              { return flags.contains(movie) || sources.read(movie); }};

    // Listed once, so that the loop reads a sounds file only where there is one.
    const std::vector<std::string> soundFiles = place.list(kFolder, kSoundsEnding);
    for (const std::string& file : place.list(kFolder, kSourceEnding))
    {
        // Cuts off the folder with its slash and the ending: "content/movies/menu.movie" gives
        // "menu". Subfolders stay in the name.
        const std::string movie =
            file.substr(kFolder.size() + 1, file.size() - kFolder.size() - 1 - kSourceEnding.size());
        checkReferences(file, place.readText(file), known);
        const std::string sounds = kFolder + "/" + movie + kSoundsEnding;
        place.write("data/gui/" + movie + ".big",
                    archiveWithSounds(movie, sources,
                                      std::ranges::count(soundFiles, sounds) ? place.readText(sounds)
                                                                             : std::string()));
    }
    for (const auto& [movie, source] : flags)
        place.write("data/gui/" + movie + ".big", flagArchive(place, movie, source));
}

static int byHand(std::span<const std::string> arguments)
{
    if (arguments.size() != 2)
        throw Error("forge movie SOURCE ARCHIVE");
    const auto [sources, movie] = Sources::around(arguments[0]);
    // The parent of a bare file name would be empty; the absolute path gives the current folder
    // instead.
    const std::filesystem::path archive = std::filesystem::absolute(arguments[1]);
    Place("", archive.parent_path()).write(archive.filename().string(), archiveOf(movie, sources));
    return 0;
}

// Objects in one file are initialised from top to bottom, so the folder names must stay above this
// one, and this one above the registration that takes it.
static const Format kFormat{.name = "movie",
                            .summary = "SOURCE ARCHIVE: a screen's text to its movie; the build makes all",
                            .sources = {kFolder, kEnglish, std::string(kFlagFolder)},
                            .build = build,
                            .command = byHand};
static const Registration kRegistered(kFormat);

} // namespace Forge::Movie
