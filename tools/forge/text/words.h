// How the texts in content/ are written: words with blanks between them, and "//" before a comment.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace Forge
{

inline std::vector<std::string> splitWords(std::string_view line)
{
    constexpr std::string_view kBlanks = " \t\r";
    std::vector<std::string> words;
    line = line.substr(0, line.find("//"));
    for (std::size_t at = 0; (at = line.find_first_not_of(kBlanks, at)) != line.npos;)
    {
        const std::size_t end = std::min(line.find_first_of(kBlanks, at), line.size());
        words.emplace_back(line.substr(at, end - at));
        at = end;
    }
    return words;
}

} // namespace Forge
