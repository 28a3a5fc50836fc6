// Splits a scene's text into lines of words, and unrolls its `for` loops.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Forge
{

struct StageLine
{
    int number; // in the text, from 1
    std::vector<std::string> words;
};

// Throws an Error that names the source and the line.
std::vector<StageLine> unrollLoops(std::string_view text, std::string_view source);

[[noreturn]] void failAtLine(std::string_view source, const StageLine& line, std::string_view why);

} // namespace Forge
