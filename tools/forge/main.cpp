// forge build [--fresh] [--verbose] SOURCE TARGET     makes the game's files, from content/ to data/
// forge FORMAT [arguments]                            runs one format by hand

#include "forge/build.h"
#include "forge/forge.h"

#include <unistd.h>

static int printUsage(int exitCode)
{
    std::printf("forge build [--fresh] [--verbose] SOURCE TARGET\n"
                "  --fresh      makes everything again, ignoring the cache\n"
                "  --verbose    prints a line for each format that was made (always so on a terminal)\n"
                "forge FORMAT [arguments]\n");
    for (const Forge::Format* format : Forge::formats())
        std::printf("  %-12s %s\n", format->name.c_str(), format->summary.c_str());
    return exitCode;
}

// Takes its own copy of the words because it erases the flags from it, wherever they stand;
// exactly SOURCE and TARGET must be left. So `--fresh content data` and `content data --fresh`
// mean the same.
static int build(std::vector<std::string> words)
{
    const bool fresh = std::erase(words, "--fresh") > 0;
    const bool verbose = std::erase(words, "--verbose") > 0 || isatty(STDOUT_FILENO);
    if (words.size() != 2)
        return printUsage(1);
    return Forge::buildAll({words[0], words[1], fresh, verbose}) ? 0 : 1;
}

// The first word picks the work: no word or --help prints the usage with exit code 0, `build`
// passes the rest to build(), and another word is sought among the formats.
static int run(std::span<const std::string> arguments)
{
    if (arguments.empty() || arguments[0] == "--help")
        return printUsage(0);
    if (arguments[0] == "build")
        return build({arguments.begin() + 1, arguments.end()});
    // A format without a command can't be run by hand, so its name ends in the usage text and exit
    // code 1, as an unknown name does.
    for (const Forge::Format* format : Forge::formats())
        if (format->name == arguments[0] && format->command)
            return format->command(arguments.subspan(1));
    return printUsage(1);
}

int main(int count, char** words)
{
    const std::vector<std::string> arguments(words + 1, words + count);
    try
    {
        return run(arguments);
    }
    catch (const std::exception& error)
    {
        std::fprintf(stderr, "forge %s: %s\n", arguments[0].c_str(), error.what());
        return 1;
    }
}
