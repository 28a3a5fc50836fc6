#include "comm/shared_settings.h"

#include "file/config.h"
#include "file/setting_rules.h"
#include "system/settings.h"

#include <charconv>
#include <map>

namespace
{

// Files of content/settings that only concern one machine.
constexpr std::string_view kOwnFiles[] = {"app.ini",    "camera.ini", "display.ini", "files.ini",
                                          "hud.ini",    "menus.ini",  "network.ini", "render.ini",
                                          "serial.ini", "sound.ini"};
// How one person holds the pad, and what is printed or drawn for developers.
constexpr std::string_view kOwnNames[] = {"PAD_STYLE", "CD_TIMING_ON", "DRAW_SAFE_FRAME", "GOALIE_SAVE_LOG"};

bool isOwnFile(std::string_view source)
{
    return std::ranges::any_of(kOwnFiles,
                               [&](std::string_view file)
                               {
                                   return source.ends_with(file) &&
                                          std::string_view("|/\\").find(
                                              source[source.size() - file.size() - 1]) !=
                                              std::string_view::npos;
                               });
}

using Values = std::map<std::string, std::optional<VarValue>, std::less<>>;

// The shared settings with the values that the game comes with.
const Values& builtInValues()
{
    static const Values all = []
    {
        Values values;
        for (const ConfigText& text : CONFIG_readarchives())
            for (const VarLine& line : VAR_readini(text.text).lines)
                if (isOwnFile(text.source) || std::ranges::find(kOwnNames, line.name) != std::end(kOwnNames))
                    values.erase(line.name);
                else
                    values[line.name] =
                        line.value.empty() ? std::nullopt : std::optional(VAR_parsevalue(line.value));
        return values;
    }();
    return all;
}

void put(const std::string& name, const std::optional<VarValue>& value)
{
    if (VAR_getvalue(name) == value)
        return;
    value ? VAR_set(name, *value) : VAR_unset(name);
}

// So that VAR_parsevalue gives the same value.
std::string textOf(const VarValue& value)
{
    if (value.type == VarType::string)
        return '"' + value.text + '"';
    if (value.type != VarType::floating)
        return std::to_string(value.integer);
    std::array<char, 64> text;
    const auto end = std::to_chars(text.begin(), text.end(), value.floating, std::chars_format::fixed).ptr;
    const std::string number(text.begin(), end);
    return number.find('.') == std::string::npos ? number + ".0" : number;
}

Values s_ownValues; // while others are followed

} // namespace

std::string SHAREDSETTINGS_describe()
{
    std::string lines;
    for (const auto& [name, builtIn] : builtInValues())
        if (const std::optional<VarValue> value = VAR_getvalue(name); value != builtIn)
            lines += name + " = " + (value ? textOf(*value) : "") + "\n";
    return lines;
}

void SHAREDSETTINGS_follow(std::string_view lines)
{
    SHAREDSETTINGS_restore();
    Values values = builtInValues();
    for (const VarLine& line : VAR_readini(lines).lines)
    {
        const auto known = values.find(line.name);
        const SettingRule* const rule = CONFIG_findrule(line.name);
        if (known != values.end() && rule && rule->findFault(line.value).empty())
            known->second = line.value.empty() ? std::nullopt : std::optional(VAR_parsevalue(line.value));
    }
    const VarSource source("the host of the linked game");
    for (const auto& [name, value] : values)
    {
        if (const auto own = VAR_getvalue(name); own != value)
            s_ownValues[name] = own;
        put(name, value);
    }
}

void SHAREDSETTINGS_restore()
{
    for (const auto& [name, value] : std::exchange(s_ownValues, {}))
        put(name, value);
}
