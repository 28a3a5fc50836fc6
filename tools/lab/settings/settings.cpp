// lab settings lists every setting as it stands after start-up: its value, what set it and what it does.

#include "system/settings.h"
#include "file/config.h"
#include "lab/lab.h"

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace
{

struct Described
{
    std::map<std::string, std::string> names; // what content/settings says of each: unit, range, meaning
    std::vector<std::string> twice;
};

} // namespace

static Described describedNames()
{
    Described described;
    for (const ConfigText& text : CONFIG_readarchives())
        for (const VarLine& line : VAR_readini(text.text).lines)
            if (!described.names.emplace(line.name, line.comment).second)
                described.twice.push_back(line.name);
    return described;
}

static int showAll(const Lab::Arguments& arguments)
{
    CONFIG_load(arguments.settings());
    std::map<std::string, std::string> described = describedNames().names;
    for (const VarEntry& entry : VAR_list())
        std::printf("%-40s %-16s %-32s %s\n", entry.name.c_str(),
                    VAR_exists(entry.name) ? entry.value.c_str() : "(not set)", entry.source.c_str(),
                    described[entry.name].c_str());
    return 0;
}

struct Read
{
    std::string place, name; // no name: it is made at run time
};

static void findReads(const std::string& file, std::vector<Read>& reads)
{
    static constexpr std::string_view kReading[] = {"getint", "getfloat", "getstring", "exists",
                                                    "format", "bindint",  "bind",      "name"};
    std::ifstream stream(file, std::ios::binary);
    const std::string text(std::istreambuf_iterator<char>(stream), {});
    for (std::size_t at = text.find("VAR_"); at != std::string::npos; at = text.find("VAR_", at + 1))
    {
        const std::size_t open = text.find('(', at);
        if (open == std::string::npos)
            break;
        const std::string_view operation = std::string_view(text).substr(at + 4, open - at - 4);
        if (std::find(std::begin(kReading), std::end(kReading), operation) == std::end(kReading))
            continue;
        const std::size_t name = text.find_first_not_of(" \t\r\n", open + 1);
        const auto line = std::count(text.begin(), text.begin() + std::ptrdiff_t(at), '\n') + 1;
        reads.push_back({file + ":" + std::to_string(line), ""});
        if (name != std::string::npos && text[name] == '"')
            reads.back().name = text.substr(name + 1, text.find('"', name + 1) - name - 1);
    }
}

static int showMissing(const std::string& sources)
{
    if (!fs::is_directory(sources))
    {
        std::printf("%s is no folder of sources\n", sources.c_str());
        return 1;
    }
    std::vector<Read> reads;
    for (const auto& entry : fs::recursive_directory_iterator(sources))
        // The store itself reads no setting.
        if (const std::string file = entry.path().string();
            entry.is_regular_file() && file.find("system/settings") == std::string::npos)
            findReads(file, reads);

    const Described described = describedNames();
    for (const std::string& name : described.twice)
        std::printf("%s is given twice\n", name.c_str());
    int missing = 0;
    for (const Read& read : reads)
        if (read.name.empty())
            std::printf("%s: a name made at run time, not checked\n", read.place.c_str());
        else if (!described.names.contains(read.name))
        {
            std::printf("%s: %s has no line in content/settings\n", read.place.c_str(), read.name.c_str());
            ++missing;
        }
    std::printf("%zu reads, %d without a line in content/settings\n", reads.size(), missing);
    return reads.empty() || missing || !described.twice.empty() ? 1 : 0;
}

static int show(const Lab::Arguments& arguments)
{
    return arguments.has("--missing") ? showMissing(arguments.words().empty() ? "src" : arguments.words()[0])
                                      : showAll(arguments);
}

static const Lab::Subject
    kSubject("settings", "every setting, its value and what set it",
             {{"--missing", "lists settings that the code reads and no file gives, or that are given twice"},
              {"SOURCES", "the folder that --missing searches (src)"},
              Lab::kSettingsOption},
             show);
