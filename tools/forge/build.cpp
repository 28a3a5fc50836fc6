#include "forge/build.h"

#include "forge/cache.h"
#include "forge/forge.h"

#include <fstream>
#include <future>
#include <sstream>

namespace fs = std::filesystem;

namespace Forge
{

#ifdef __SANITIZE_ADDRESS__
constexpr bool kSanitized = true;
#else
constexpr bool kSanitized = false;
#endif

// Returns a checksum of the code that the format can run. The build lists those beside the program (see
// tools/scripts/format_code); without that list the whole program counts.
static Checksum codeChecksum(const Format& format)
{
    const fs::path program = fs::read_symlink("/proc/self/exe");
    Checksum sum;
    sum.add(format.name).add(__VERSION__).add(kSanitized && !format.heavy ? "sanitized" : "");
    std::ifstream list(program.string() + ".code");
    for (std::string file, code; list >> file >> code;)
        if (std::string_view(format.definedAt.file_name()).ends_with(file))
            return sum.add(code);
    return sum.add(readFile(program).value_or(""));
}

// Adds the names and contents of the format's sources.
static Checksum withSources(Checksum sum, const Format& format, const Place& place)
{
    for (const std::string& source : format.sources)
    {
        const bool isFolder = fs::is_directory(place.sourcePath(source));
        for (const std::string& file : isFolder ? place.list(source, "") : std::vector{source})
            sum.add(file).add(readFile(place.sourcePath(file)).value_or(""));
    }
    return sum;
}

// A stamp records a format's last run in this target: its checksum, then the files it wrote, a line each.
static const std::string kStamps = "data/.made/";

static std::vector<std::string> readStamp(const fs::path& path)
{
    std::vector<std::string> lines;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
        lines.push_back(line);
    return lines;
}

static bool isUpToDate(const Format& format, const Place& place, const Checksum& key)
{
    const std::vector<std::string> stamp = readStamp(place.targetPath(kStamps + format.name));
    return !stamp.empty() && stamp[0] == key.hex() &&
           std::all_of(stamp.begin() + 1, stamp.end(),
                       [&](const std::string& file) { return fs::exists(place.targetPath(file)); });
}

// A format's cache entry holds, for each file, a line with its name, a line with its size, and its bytes.
static void storeInCache(const Place& place, const Checksum& key)
{
    std::string entry;
    for (const std::string& file : place.written())
    {
        const std::optional<std::string> bytes = readFile(place.targetPath(file));
        if (!bytes)
            return;
        entry += file + "\n" + std::to_string(bytes->size()) + "\n" + *bytes;
    }
    Cache::store(key, entry);
}

static bool restoreFromCache(const Place& place, const Checksum& key)
{
    std::optional<std::string> entry = Cache::load(key);
    if (!entry)
        return false;
    std::istringstream stream(std::move(*entry));
    for (std::string file, size; std::getline(stream, file) && std::getline(stream, size);)
    {
        std::string bytes(std::stoull(size), '\0');
        stream.read(bytes.data(), std::ssize(bytes));
        place.write(file, bytes);
    }
    return true;
}

// Prints each format that has been made, and those that are still being made.
class Progress
{
public:
    Progress(std::size_t formats, bool verbose) : m_formats(formats), m_isVerbose(verbose) {}

    void begin(const std::string& format)
    {
        const std::lock_guard lock(m_lock);
        m_atWork.insert(format);
    }
    // For every format, whether it had to be made or not.
    void end(const std::string& format, bool good)
    {
        const std::lock_guard lock(m_lock);
        ++m_ended;
        if (!m_atWork.erase(format) || !good || !m_isVerbose)
            return;
        std::printf("[%3zu%%] Game data: made %s", 100 * m_ended / m_formats, format.c_str());
        for (const char* separator = "; at work: "; const std::string& other : m_atWork)
            std::printf("%s%s", std::exchange(separator, ", "), other.c_str());
        std::puts("");
        std::fflush(stdout);
    }

private:
    std::mutex m_lock;
    const std::size_t m_formats;
    std::size_t m_ended = 0;
    const bool m_isVerbose;
    std::set<std::string> m_atWork;
};

static void bringUpToDate(const Format& format, const BuildOptions& options, Progress& progress)
{
    const Checksum code = codeChecksum(format);
    Place place(options.source, options.target);
    const Checksum key = withSources(code, format, place);
    place.restrictTo(format.sources);
    if (!options.fresh)
        place.rememberItemsOf(code);

    if (format.last)
        format.build(place);
    else if (!options.fresh && isUpToDate(format, place, key))
        return;
    else if (options.fresh || !restoreFromCache(place, key))
    {
        progress.begin(format.name);
        format.build(place);
        // Sources that were edited meanwhile would put the wrong files under this key.
        if (withSources(code, format, place).hex() != key.hex())
            throw Error("its sources changed during the build; build again");
        storeInCache(place, key);
    }
    std::string stamp = key.hex();
    for (const std::string& file : place.written())
        stamp += "\n" + file;
    place.write(kStamps + format.name, stamp);
}

static bool make(const Format& format, const BuildOptions& options, Progress& progress)
{
    try
    {
        bringUpToDate(format, options, progress);
        progress.end(format.name, true);
        return true;
    }
    catch (const std::exception& error)
    {
        progress.end(format.name, false);
        std::fprintf(stderr, "forge %s: %s\n", format.name.c_str(), error.what());
        // The format may have written some of its files, so its stamp must not pass for up to date again.
        const fs::path path = options.target + "/" + kStamps + format.name;
        if (const std::optional<std::string> stamp = readFile(path))
            std::ofstream(path) << "failed " << *stamp;
        return false;
    }
}

static void addWrittenFiles(std::set<std::string>& files, const fs::path& path)
{
    if (const auto stamp = readStamp(path); !stamp.empty())
        files.insert(stamp.begin() + 1, stamp.end());
}

// Returns the files that any stamp lists, including the stamps of formats that no longer exist.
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
        if (stamp.is_regular_file() &&
            std::none_of(formats.begin(), formats.end(),
                         [&](const Format* format) { return stamp.path().filename() == format->name; }))
            fs::remove(stamp);
}

bool buildAll(const BuildOptions& options)
{
    const fs::path stamps = options.target + "/" + kStamps;
    Progress progress(std::size_t(std::ranges::count_if(formats(), [](const Format* format)
                                                        { return format->build != nullptr; })),
                      options.verbose);
    const auto run = [&](bool last)
    {
        std::vector<std::future<bool>> running;
        for (const Format* format : formats())
            if (format->build && format->last == last)
                running.push_back(std::async(std::launch::async, make, std::cref(*format), std::cref(options),
                                             std::ref(progress)));
        bool good = true;
        for (auto& result : running)
            good &= result.get();
        return good;
    };

    // An interrupted build may have left half-written files.
    const Place made(options.target, options.target);
    for (const std::string& file : made.list("data", ".new"))
        fs::remove(made.targetPath(file));

    // Files that no format writes any more are removed. An extra stamp lists all earlier files until then, so
    // that the next build removes them if this one is interrupted.
    const std::set<std::string> before = writtenFiles(stamps);
    std::string all;
    for (const std::string& file : before)
        all += "\n" + file;
    made.write(kStamps + "before", all);
    const bool good = run(false);
    std::set<std::string> now;
    for (const Format* format : formats())
        addWrittenFiles(now, stamps / format->name);
    for (const std::string& file : before)
        if (!now.contains(file))
            fs::remove(made.targetPath(file));
    removeStampsOfGoneFormats(stamps);
    Cache::trim();
    return good && run(true);
}

} // namespace Forge
