// forge makes the game's files from what people write in content/. Each format has a folder here and
// registers itself:
//
//     static const Forge::Format kFonts{
//         .name = "font", .summary = "bitmap fonts from a TrueType font",
//         .sources = {"content/fonts"},
//         .build = [](const Forge::Place& place) { … place.write("data/fonts/small.fnt", bytes); }};
//     static const Forge::Registration kRegistered(kFonts);
//
// The build runs `forge build`, which calls a format only if its sources or the code that it calls have
// changed and the cache (cache.h) does not hold the result. Files that no format writes any more are removed.
// An error is a thrown Forge::Error; its text names file and line.
#pragma once

#include "forge/cache.h"

#include <cstddef>
#include <functional>
#include <mutex>
#include <set>
#include <source_location>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace Forge
{

struct Error : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

// Where a format reads and writes. Names are relative: "content/settings/game.ini", "data/cmn/ini.big".
class Place
{
public:
    Place(std::string source, std::string target) : m_source(std::move(source)), m_target(std::move(target))
    {
    }

    // Makes reading anything but these files and folders an error, since the cache would not notice its
    // change.
    void restrictTo(std::vector<std::string> sources) { m_allowed = std::move(sources); }
    // Lets remember() use the cache, for the format whose code has this checksum.
    void rememberItemsOf(Checksum code) { m_code = code; }

    // An absolute name is returned as it is.
    std::string sourcePath(std::string_view name) const;
    std::string targetPath(std::string_view name) const { return m_target + "/" + std::string(name); }
    // Returns the files below the folder whose names have this ending, sorted, with the folder's name in
    // front.
    std::vector<std::string> list(std::string_view folder, std::string_view ending) const;
    // Calls `work` in parallel with each file that list() returns.
    void forEachFile(std::string_view folder, std::string_view ending,
                     const std::function<void(const std::string&)>& work) const;
    std::vector<std::byte> read(std::string_view source) const;
    std::string readText(std::string_view source) const;
    // Leaves the file untouched if it has these contents already. Any thread of the format may write.
    void write(std::string_view target, std::span<const std::byte> data) const;
    void write(std::string_view target, std::string_view text) const;
    const std::set<std::string>& written() const { return m_written; } // once all threads have ended

    // For formats with many slow items: returns what `make` returned for the same `input` in an earlier
    // build, or else calls it. `input` must hold everything that the result depends on, apart from the code.
    std::vector<std::byte> remember(std::string_view input,
                                    const std::function<std::vector<std::byte>()>& make) const;

private:
    std::string m_source, m_target;
    std::optional<std::vector<std::string>> m_allowed;
    std::optional<Checksum> m_code;
    mutable std::mutex m_lock;
    mutable std::set<std::string> m_written;
};

struct Format
{
    std::string name;
    std::string summary;
    // All files and folders that the format reads; those outside the source tree by their absolute path. Code
    // that the format calls is found by itself, but code that only registers itself in a table is not: list
    // it.
    std::vector<std::string> sources;
    // What the game's build does; null for formats that are only called by hand.
    std::function<void(const Place&)> build;
    // `forge NAME arguments…`, for people who make one file; null for formats that only the build calls.
    std::function<int(std::span<const std::string> arguments)> command;
    // Packing runs after the formats whose files it packs.
    bool last = false;
    // Slow formats: the sanitized build takes the ordinary build's files from the cache and does not run
    // them.
    bool heavy = false;
    std::source_location definedAt; // filled in by Registration
};

// Calls work(0) to work(count - 1) on all processors (or VORN_JOBS). If calls throw, the exception of the
// lowest index is thrown again once all have ended.
void forEachInParallel(std::size_t count, const std::function<void(std::size_t)>& work);

struct Registration
{
    explicit Registration(Format format, std::source_location place = std::source_location::current());

private:
    Format m_format;
};
std::vector<const Format*>& formats();

} // namespace Forge
