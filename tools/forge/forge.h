// forge makes the game's files from what people write in content/. One file here a format; it registers
// itself:
//
//     static const Forge::Format kFonts{
//         .name = "font", .summary = "bitmap fonts from a TrueType font",
//         .sources = {"content/fonts"},
//         .build = [](const Forge::Place& place) { … place.write("data/fonts/small.fnt", bytes); }};
//     static const Forge::Registration kRegistered(kFonts);
//
// The build runs `forge build`, which calls every format whose sources (or forge itself) have changed. A file
// that was written once and that no format writes any more is removed.
// An error is a thrown Forge::Error; its text names file and line.
#pragma once

#include <cstddef>
#include <functional>
#include <mutex>
#include <set>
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

    std::string sourcePath(std::string_view name) const { return m_source + "/" + std::string(name); }
    std::string targetPath(std::string_view name) const { return m_target + "/" + std::string(name); }
    // The files below a folder of sources whose names end so, sorted, relative like the folder's name.
    std::vector<std::string> list(std::string_view folder, std::string_view ending) const;
    std::vector<std::byte> read(std::string_view source) const;
    std::string readText(std::string_view source) const;
    // A file that holds the same already is left as it is. Any thread of the format may write.
    void write(std::string_view target, std::span<const std::byte> data) const;
    void write(std::string_view target, std::string_view text) const;
    const std::set<std::string>& written() const { return m_written; } // once all threads have ended

private:
    std::string m_source, m_target;
    mutable std::mutex m_lock;
    mutable std::set<std::string> m_written;
};

struct Format
{
    std::string name;
    std::string summary;
    // Files and folders whose change makes the format run again.
    std::vector<std::string> sources;
    // What the game's build does; null for formats that are only called by hand.
    std::function<void(const Place&)> build;
    // `forge NAME arguments…`, for people who make one file; null for formats that only the build calls.
    std::function<int(std::span<const std::string> arguments)> command;
    // Packing runs after the formats whose files it packs.
    bool last = false;
};

struct Registration
{
    explicit Registration(const Format& format);
};
std::vector<const Format*>& formats();

} // namespace Forge
