// forge build SOURCE TARGET     the game's files, from content/ to data/; only what has changed
// forge FORMAT [arguments]      one format by hand

#include "forge/forge.h"

#include <filesystem>
#include <fstream>
#include <future>

namespace fs = std::filesystem;

static std::uint64_t mix(std::uint64_t sum, std::string_view bytes)
{
    for (const unsigned char c : bytes)
        sum = (sum ^ c) * 0x100000001B3;
    return sum;
}

static std::string readFile(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Names and contents of a format's sources, and forge itself.
static std::string fingerprint(const Forge::Format& format, const Forge::Place& place, std::uint64_t program)
{
    std::uint64_t sum = mix(program, format.name);
    for (const std::string& source : format.sources)
    {
        std::vector<std::string> files = {source};
        if (fs::is_directory(place.sourcePath(source)))
            files = place.list(source, "");
        for (const std::string& file : files)
            sum = mix(mix(sum, file), readFile(place.sourcePath(file)));
    }
    return std::to_string(sum);
}

// One line that says what is wrong; true when the format's files are as they should be.
static bool make(const Forge::Format& format, const Forge::Place& place, std::uint64_t program)
{
    const std::string stamp = "data/.made/" + format.name;
    const std::string print = fingerprint(format, place, program);
    if (!format.last && readFile(place.targetPath(stamp)) == print)
        return true;
    try
    {
        format.build(place);
        place.write(stamp, print);
        return true;
    }
    catch (const std::exception& error)
    {
        std::fprintf(stderr, "forge %s: %s\n", format.name.c_str(), error.what());
        return false;
    }
}

static int build(const Forge::Place& place)
{
    const std::uint64_t program = mix(0, readFile("/proc/self/exe"));
    bool good = true;
    for (const bool last : {false, true})
    {
        std::vector<std::future<bool>> running;
        for (const Forge::Format* format : Forge::formats())
            if (format->build && format->last == last)
                running.push_back(
                    std::async(std::launch::async, [&, format] { return make(*format, place, program); }));
        for (auto& result : running)
            good &= result.get();
        if (!good)
            return 1;
    }
    return 0;
}

int main(int count, char** words)
{
    const std::vector<std::string> arguments(words + 1, words + count);
    if (arguments.size() == 3 && arguments[0] == "build")
        return build(Forge::Place(arguments[1], arguments[2]));

    for (const Forge::Format* format : Forge::formats())
        if (!arguments.empty() && format->name == arguments[0] && format->command)
            try
            {
                return format->command(std::span(arguments).subspan(1));
            }
            catch (const std::exception& error)
            {
                std::fprintf(stderr, "forge %s: %s\n", format->name.c_str(), error.what());
                return 1;
            }

    std::printf("forge build SOURCE TARGET\nforge FORMAT [arguments]\n");
    for (const Forge::Format* format : Forge::formats())
        std::printf("  %-12s %s\n", format->name.c_str(), format->summary.c_str());
    return arguments.empty() ? 0 : 1;
}
