// forge movie: every content/movies/NAME.movie becomes the archive data/gui/NAME.big, with the movie's two
// images in it. Shapes, bitmaps and sounds would be further members.

#include "file/archive.h"
#include "forge/forge.h"
#include "forge/movie/compile.h"

#include <filesystem>

namespace Forge::Movie
{

static const std::string kFolder = "content/movies";

static std::vector<std::byte> archiveOf(const std::string& movie, const Sources& sources)
{
    const auto [image, constants] = writeImages(compile(movie, sources));
    const std::string name = movie.substr(movie.rfind('/') + 1);
    const ArchiveSource members[] = {{name + ".kiv", image}, {name + ".const", constants}};
    std::vector<std::byte> archive = BIG_build(members);
    if (archive.empty())
        throw Error(movie + ": its archive cannot be made");
    return archive;
}

static void build(const Place& place)
{
    const Sources sources = Sources::inFolder(place.sourcePath(kFolder), kFolder);
    for (const std::string& file : place.list(kFolder, kSourceEnding))
    {
        const std::string movie =
            file.substr(kFolder.size() + 1, file.size() - kFolder.size() - 1 - kSourceEnding.size());
        place.write("data/gui/" + movie + ".big", archiveOf(movie, sources));
    }
}

static int byHand(std::span<const std::string> arguments)
{
    if (arguments.size() != 2)
        throw Error("forge movie SOURCE ARCHIVE");
    const auto [sources, movie] = Sources::around(arguments[0]);
    const std::filesystem::path archive = std::filesystem::absolute(arguments[1]);
    Place("", archive.parent_path()).write(archive.filename().string(), archiveOf(movie, sources));
    return 0;
}

static const Format kFormat{.name = "movie",
                            .summary = "SOURCE ARCHIVE: a screen's text to its movie; the build makes all",
                            .sources = {kFolder},
                            .build = build,
                            .command = byHand};
static const Registration kRegistered(kFormat);

} // namespace Forge::Movie
