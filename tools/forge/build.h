// `forge build`: makes the game's files with all formats, doing only the work that has not been done before.
#pragma once

#include <string>

namespace Forge
{

struct BuildOptions
{
    std::string source, target; // the folders that hold content/ and receive data/
    bool fresh = false;         // runs every format, whatever the target and the cache hold
    bool verbose = false;       // prints a line for each format that was made
};

// Returns whether all files were made. Each format that fails prints one line.
bool buildAll(const BuildOptions& options);

} // namespace Forge
