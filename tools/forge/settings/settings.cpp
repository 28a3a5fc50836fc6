// Makes the two archives of settings that the game loads at its start.

#include "forge/settings/settings.h"

#include "file/archive.h"
#include "file/setting_rules.h"
#include "forge/forge.h"
#include "forge/text/words.h"
#include "system/settings.h"

#include <sstream>

namespace Forge
{

static constexpr std::string_view kFolder = "content/settings/", kMachine = "pc/";

// Returns what is wrong with a line, or "" for a good one.
static std::string checkLine(const VarLine& line)
{
    if (line.name.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_/") != std::string::npos)
        return " is no name: letters, digits and \"_\"";
    // The rule for a value is written in the line's own comment, so a line without a well-formed
    // one fails even if its value is good.
    const std::optional<SettingRule> rule = SettingRule::fromComment(line.comment);
    return rule ? rule->findFault(line.value) : " needs \"// unit, lowest..highest, what it does\"";
}

// Collects the faults of all files instead of stopping at the first. Names must begin with
// kFolder, because the message about a repeated name cuts that many characters off.
std::vector<std::string> checkSettings(std::span<const SettingsFile> files)
{
    std::vector<std::string> wrong;
    std::map<std::string, std::string> places;
    for (const SettingsFile& file : files)
    {
        const auto at = [&](int line) { return file.name + ":" + std::to_string(line); };
        const VarText text = VAR_readini(file.text);
        // 0 means that no line is broken, so lines count from 1. At most one such line is reported
        // for a file.
        if (text.brokenLine)
            wrong.push_back(at(text.brokenLine) + ": is neither \"[section]\" nor \"NAME = value\"");
        for (const VarLine& line : text.lines)
        {
            const std::string place = at(line.number);
            if (const std::string fault = checkLine(line); !fault.empty())
                wrong.push_back(place + ": " + line.name + fault);
            // The map spans all files and emplace keeps the first place, so a third use of a name
            // is also reported against the first. A repeat within one file counts too.
            if (const auto [first, isNew] = places.emplace(line.name, place); !isNew)
                wrong.push_back(place + ": " + line.name + " is also in " +
                                first->second.substr(kFolder.size()));
        }
    }
    return wrong;
}

// The first line with words names the sections and opens a text for each; later ones add one
// setting to every text. Blank lines are skipped but still counted.
std::vector<SettingsFile> splitTable(const SettingsFile& table)
{
    std::vector<SettingsFile> columns;
    std::istringstream lines(table.text);
    std::string line;
    for (int number = 1; std::getline(lines, line); number++)
    {
        const std::vector<std::string> words = splitWords(line);
        if (words.empty())
            continue;
        if (columns.empty())
        {
            for (const std::string& section : words)
                columns.push_back({table.name + "/" + section + ".ini", "[" + section + "]\n"});
            continue;
        }
        if (words.size() != columns.size() + 1)
            throw Error(table.name + ":" + std::to_string(number) +
                        ": needs a name and a value for each section");
        // Without a comment, find gives npos, which min turns into the line's size, so the comment
        // becomes empty instead of substr throwing.
        const std::string comment = line.substr(std::min(line.find("//"), line.size()));
        for (std::size_t i = 0; i < columns.size(); i++)
        {
            // On the line that it has in the table, for messages.
            std::string& text = columns[i].text;
            text.append(std::size_t(number - 1 - std::ranges::count(text, '\n')), '\n');
            text += words[0] + " = " + words[i + 1] + " " + comment + "\n";
        }
    }
    return columns;
}

static void build(const Place& place)
{
    std::vector<SettingsFile> files;
    for (const std::string& name : place.list(kFolder, ".ini"))
        files.push_back({name, place.readText(name)});
    // Tables are split before the check, so their sections obey the same rules as plain files,
    // unique names included.
    for (const std::string& name : place.list(kFolder, ".table"))
        std::ranges::copy(splitTable({name, place.readText(name)}), std::back_inserter(files));
    std::vector<ArchiveSource> game, machine;
    for (const auto& [name, text] : files)
    {
        // "content/settings/pc/a.ini" becomes "pc/a.ini" and goes into the machine's archive, with
        // the "pc/" kept in its name.
        const std::string member = name.substr(kFolder.size());
        const auto bytes = std::as_bytes(std::span(text));
        (member.starts_with(kMachine) ? machine : game).push_back({member, {bytes.begin(), bytes.end()}});
    }
    std::string all;
    for (const std::string& fault : checkSettings(files))
        all += "\n" + fault;
    // Thrown before either archive is written, so a single fault keeps both from being replaced.
    if (!all.empty())
        throw Error(all);
    place.write("data/cmn/ini.big", BIG_build(game));
    place.write("data/cmn/ini_pc.big", BIG_build(machine));
}

static const Format kSettings = {.name = "settings",
                                 .summary = "checks content/settings and packs them",
                                 .sources = {"content/settings"},
                                 .build = build,
                                 .command = nullptr};
static const Registration kRegistered(kSettings);

} // namespace Forge
