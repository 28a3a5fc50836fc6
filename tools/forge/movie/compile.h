// From a movie's source to its parts. An error is a Forge::Error with file, line and column.
#pragma once

#include "forge/movie/parts.h"

#include <functional>

namespace Forge::Movie
{

inline constexpr std::string_view kSourceEnding = ".movie";

// Movies are named without their ending, from the folder: "main/01_main".
struct Sources
{
    std::string folder; // for messages; ends in "/"
    std::function<std::optional<std::string>(const std::string& movie)> read;
    PictureReader readPicture; // may be null

    static Sources inFolder(const std::string& path, const std::string& shownAs);
    // The folder of a source file is the "movies" above it, or else its own. Gives the movie's name too.
    static std::pair<Sources, std::string> around(const std::string& file);
};

Parts compile(const std::string& movie, const Sources& sources);

} // namespace Forge::Movie
