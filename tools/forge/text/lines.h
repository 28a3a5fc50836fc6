// Sources that say one thing a line.
#pragma once

#include "forge/forge.h"
#include "forge/text/words.h"

#include <sstream>

namespace Forge
{

// Calls read(words) for each line that has any. An error that it throws gets the file and the line.
template<class Read>
void forEachLine(const Place& place, const std::string& source, Read read)
{
    std::istringstream lines(place.readText(source));
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number)
        try
        {
            if (const std::vector<std::string> words = splitWords(line); !words.empty())
                read(words);
        }
        catch (const Error& error)
        {
            throw Error(source + ":" + std::to_string(number) + ": " + error.what());
        }
}

} // namespace Forge
