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

// A stamp stands for a format that has run: the fingerprint, then what it wrote, a line each.
static const std::string kStamps = "data/.made/";

static std::vector<std::string> readStamp(const fs::path& path)
{
    std::vector<std::string> lines;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
        lines.push_back(line);
    return lines;
}

// One line that says what is wrong; true when the format's files are as they should be.
static bool make(const Forge::Format& format, const std::string& source, const std::string& target,
                 std::uint64_t program)
{
    try
    {
        const Forge::Place place(source, target);
        const std::string print = fingerprint(format, place, program);
        const std::vector<std::string> stamp = readStamp(place.targetPath(kStamps + format.name));
        if (!format.last && !stamp.empty() && stamp[0] == print &&
            std::all_of(stamp.begin() + 1, stamp.end(),
                        [&](const std::string& file) { return fs::exists(place.targetPath(file)); }))
            return true;
        format.build(place);
        std::string fresh = print;
        for (const std::string& file : place.written())
            fresh += "\n" + file;
        place.write(kStamps + format.name, fresh);
        return true;
    }
    catch (const std::exception& error)
    {
        std::fprintf(stderr, "forge %s: %s\n", format.name.c_str(), error.what());
        return false;
    }
}

static void addWrittenFiles(std::set<std::string>& files, const fs::path& path)
{
    if (const auto stamp = readStamp(path); !stamp.empty())
        files.insert(stamp.begin() + 1, stamp.end());
}

// All that the stamps name, those of gone formats too.
static std::set<std::string> writtenFiles(const fs::path& stamps)
{
    std::set<std::string> files;
    std::error_code none;
    for (const auto& entry : fs::directory_iterator(stamps, none))
        addWrittenFiles(files, entry.path());
    return files;
}

static void removeStampsOfGoneFormats(const fs::path& stamps)
{
    const auto& formats = Forge::formats();
    std::error_code none;
    for (const auto& stamp : fs::directory_iterator(stamps, none))
        if (stamp.is_regular_file() && std::none_of(formats.begin(), formats.end(),
                                                    [&](const Forge::Format* format)
                                                    { return stamp.path().filename() == format->name; }))
            fs::remove(stamp);
}

static int build(const std::string& source, const std::string& target)
{
    const std::uint64_t program = mix(0, readFile("/proc/self/exe"));
    const fs::path stamps = target + "/" + kStamps;
    const auto run = [&](bool last)
    {
        std::vector<std::future<bool>> running;
        for (const Forge::Format* format : Forge::formats())
            if (format->build && format->last == last)
                running.push_back(
                    std::async(std::launch::async, make, std::cref(*format), source, target, program));
        bool good = true;
        for (auto& result : running)
            good &= result.get();
        return good;
    };

    // What a build left half written when it was interrupted.
    const Forge::Place made(target, target);
    for (const std::string& file : made.list("data", ".new"))
        fs::remove(made.targetPath(file));

    // A source that went leaves a file that nobody writes any more. A stamp of its own remembers all files
    // until those are removed: the next build does it when this one is interrupted.
    const std::set<std::string> before = writtenFiles(stamps);
    std::string all;
    for (const std::string& file : before)
        all += "\n" + file;
    made.write(kStamps + "before", all);
    const bool good = run(false);
    std::set<std::string> now;
    for (const Forge::Format* format : Forge::formats())
        addWrittenFiles(now, stamps / format->name);
    for (const std::string& file : before)
        if (!now.contains(file))
            fs::remove(made.targetPath(file));
    removeStampsOfGoneFormats(stamps);
    return good && run(true) ? 0 : 1;
}

static int run(std::span<const std::string> arguments)
{
    if (arguments.size() == 3 && arguments[0] == "build")
        return build(arguments[1], arguments[2]);

    for (const Forge::Format* format : Forge::formats())
        if (!arguments.empty() && format->name == arguments[0] && format->command)
            return format->command(arguments.subspan(1));

    std::printf("forge build SOURCE TARGET\nforge FORMAT [arguments]\n");
    for (const Forge::Format* format : Forge::formats())
        std::printf("  %-12s %s\n", format->name.c_str(), format->summary.c_str());
    return arguments.empty() ? 0 : 1;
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
