// Called by the program's start, and by whoever loads settings of their own later.

#include "file/config.h"

#include "file/archive.h"
#include "file/files.h"
#include "file/paths.h"
#include "file/setting_rules.h"
#include "platform/folders.h"
#include "system/print.h"
#include "system/settings.h"

#include <set>

std::vector<ConfigText> CONFIG_readarchives()
{
    std::vector<ConfigText> texts;
    for (const std::string path : {"data/cmn/ini.big", "data/cmn/ini_pc.big"})
    {
        const auto data = FILE_readtext(path);
        const auto archive =
            data ? Archive::open(std::as_bytes(std::span(*data)), path) : std::optional<Archive>();
        if (!archive)
            ERROR_report("CONFIG_readarchives - %s is missing or damaged\n", path.c_str());
        for (std::uint32_t i = 0; i < archive->count(); ++i)
            if (const ArchiveMember member = archive->member(i);
                member.name.find(".ini") != std::string_view::npos)
                texts.push_back(
                    {path + "|" + std::string(member.name), data->substr(member.offset, member.size)});
    }
    return texts;
}

static bool loadFile(const std::string& path, std::string_view prefix)
{
    const auto text = FILE_readtext(path);
    return text && VAR_parseini(*text, path, prefix) >= 0;
}

namespace
{

std::map<std::string, SettingRule, std::less<>>& settingRules()
{
    static auto& rules = *new std::map<std::string, SettingRule, std::less<>>;
    return rules;
}

// Checks what a player has typed against the descriptions of the game's own settings.
class SettingChecker
{
public:
    void learn(std::string_view settingsText)
    {
        for (const VarLine& line : VAR_readini(settingsText).lines)
            if (const std::optional<SettingRule> rule = SettingRule::fromComment(line.comment))
                settingRules().emplace(line.name, *rule);
    }

    // Reports a bad value and returns false. An unknown name is reported once, but accepted: it may belong
    // to a file that is loaded later.
    bool accepts(const VarLine& line, const std::string& source)
    {
        const SettingRule* const rule = CONFIG_findrule(line.name);
        if (!rule)
        {
            if (m_unknown.insert(line.name).second)
                PRINT_message("CONFIG_load - %s: \"%s\" is no known setting\n", source.c_str(),
                              line.name.c_str());
            return true;
        }
        const std::string fault = rule->findFault(line.value);
        if (!fault.empty())
            PRINT_message("CONFIG_load - %s: %s%s; it is ignored\n", source.c_str(), line.name.c_str(),
                          fault.c_str());
        return fault.empty();
    }

private:
    std::set<std::string> m_unknown;
};

} // namespace

const SettingRule* CONFIG_findrule(std::string_view name)
{
    const auto rule = settingRules().find(name);
    return rule != settingRules().end() ? &rule->second : nullptr;
}

// The menus keep the picture's options in this file, too: a slip of the player must not put them out of
// force.
static void loadUserFile(const std::string& path, SettingChecker& checker)
{
    if (const auto text = FILE_readtext(path))
        VAR_parseini(*text, path, {},
                     [&](const VarLine& line)
                     { return checker.accepts(line, path + ":" + std::to_string(line.number)); });
}

void CONFIG_load(std::vector<std::string> commandLine)
{
    // The command line may say where the game's files are, so it is applied once before it can be checked.
    VAR_setcommandline(commandLine);
    VAR_applycommandline();
    SettingChecker checker;
    for (const ConfigText& text : CONFIG_readarchives())
    {
        VAR_parseini(text.text, text.source);
        checker.learn(text.text);
    }
    std::erase_if(commandLine, [&](const std::string& word)
                  { return !checker.accepts(VAR_readword(word), "command line"); });
    VAR_setcommandline(std::move(commandLine));
    VAR_applycommandline(); // the save folder may be named there
    for (const std::string& folder : {PLATFORM_installFolder(), APP_getsavefolder()})
    {
        for (const char* name :
             {"config.dat", "common.ini", "ai.ini", "sku.ini", "product.ini", "locale.ini", "demo.ini"})
            loadFile(folder + "/" + name, {});
        loadUserFile(folder + "/user.ini", checker);
    }
    VAR_applycommandline();
}

bool VAR_loadinifile(std::string_view path, std::string_view prefix)
{
    const bool loaded = loadFile(std::string(path), prefix);
    VAR_applycommandline();
    return loaded;
}
