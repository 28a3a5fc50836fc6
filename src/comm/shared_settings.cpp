/*
 * Lets linked machines play a match by the same settings and gives each its own back afterwards.
 * The host's differences from the built-in values travel as one text; a follower lays them over
 * its own copy of the built-in values, so both ends need the same ones. What gets changed is saved
 * in s_own first, and restoring empties that again, which is why an exchange begins with a
 * restore. Between peers, one last setting is then taken from the guest instead.
 */
#include "comm/shared_settings.h"

#include "comm/front_end_link.h"
#include "comm/linked_game.h"
#include "file/config.h"
#include "file/setting_rules.h"
#include "save/options.h"
#include "system/settings_copy.h"

#include <charconv>
#include <map>

namespace
{

// Files of content/settings that only concern one machine.
constexpr std::string_view kOwnFiles[] = {"app.ini",    "camera.ini", "display.ini", "files.ini",
                                          "hud.ini",    "menus.ini",  "network.ini", "render.ini",
                                          "serial.ini", "sound.ini"};
// What is printed or drawn for developers, and what belongs to one person's pad.
constexpr std::string_view kOwnNames[] = {"CD_TIMING_ON", "DRAW_SAFE_FRAME",
                                          "PAD_STYLE"}; // this one travels with the input

// Texts name files, which nobody may choose on another machine. No match depends on the others.
bool isOwn(std::string_view name)
{
    // A setting without a rule doesn't count as a text here. It may be described, but isGood()
    // refuses it on arrival.
    const SettingRule* const rule = CONFIG_findrule(name);
    return (rule && rule->isText()) || std::ranges::find(kOwnNames, name) != std::end(kOwnNames);
}

bool isOwnFile(std::string_view source)
{
    return std::ranges::any_of(kOwnFiles,
                               [&](std::string_view file)
                               {
                                   // A separator must stand before the name: "data/hud.ini"
                                   // matches, "data/myhud.ini" doesn't.
                                   return source.ends_with(file) &&
                                          std::string_view("|/\\").find(
                                              source[source.size() - file.size() - 1]) !=
                                              std::string_view::npos;
                               });
}

bool isSame(const std::optional<VarValue>& a, const std::optional<VarValue>& b)
{
    // Two missing values are the same. A missing one differs from any that is present, and so do
    // values of different types, such as the integer 1 and the floating 1.0.
    if (!a || !b || a->type != b->type)
        return !a && !b;
    return a->type == VarType::floating ? a->floating == b->floating
                                        : a->integer == b->integer && a->text == b->text;
}

using Values = std::map<std::string, std::optional<VarValue>, std::less<>>;

// The shared settings with the values that the game comes with.
const Values& builtInValues()
{
    // The archives are read once, at the first call. A later line for a name replaces an earlier
    // one, and a line in an own file drops the name again, so the order of the archives matters.
    static const Values all = []
    {
        Values values;
        for (const ConfigText& text : CONFIG_readarchives())
            for (const VarLine& line : VAR_readini(text.text).lines)
                if (isOwnFile(text.source) || isOwn(line.name))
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
    // A missing value is a state of its own: the setting is unset, not set to 0 or to an empty
    // text.
    value ? VAR_set(name, *value) : VAR_unset(name);
}

// So that VAR_parsevalue gives the same value.
std::string textOf(const VarValue& value)
{
    if (value.type == VarType::string)
        return '"' + value.text + '"';
    if (value.type != VarType::floating)
        return std::to_string(value.integer);
    // Fixed notation never writes an exponent. A whole number such as 2 comes out as "2" and gets
    // ".0" added, or it would lose its floating type when parsed; 0.5 stays as it is.
    std::array<char, 64> text;
    const auto end = std::to_chars(text.begin(), text.end(), value.floating, std::chars_format::fixed).ptr;
    const std::string number(text.begin(), end);
    return number.find('.') == std::string::npos ? number + ".0" : number;
}

// What has to be given back.
struct OwnSettings
{
    // An entry without a value belongs to a setting that was not set before; restoring unsets it.
    Values values;
    std::vector<std::string> commandLine;
};
// Holds something only while settings of another machine are in force, which is how restoring
// knows whether there is anything to do.
std::optional<OwnSettings> s_own;

bool isShared(std::string_view name)
{
    return builtInValues().contains(name);
}

// Whatever loads settings during a match applies the command line again, so that one is followed, too.
constexpr char kCommandLineBegins = '\0', kWordEnds = '\n';

bool isGood(const VarLine& line)
{
    // Guards both received lines and received words: a name that isn't shared can't reach this
    // machine's own settings, and a value must pass its rule.
    const SettingRule* const rule = CONFIG_findrule(line.name);
    return isShared(line.name) && rule && rule->findFault(line.value).empty();
}

} // namespace

std::string SHAREDSETTINGS_describe()
{
    std::string text;
    // A setting that has been unset is written with nothing after the "=", which the receiver
    // turns back into a missing value.
    for (const auto& [name, builtIn] : builtInValues())
        if (const std::optional<VarValue> value = VAR_getvalue(name); !isSame(value, builtIn))
            text += name + " = " + (value ? textOf(*value) : "") + "\n";
    text += kCommandLineBegins;
    for (const std::string& word : VAR_getcommandline())
        if (isShared(VAR_readword(word).name))
            text += word + kWordEnds;
    return text;
}

void SHAREDSETTINGS_follow(std::string_view description)
{
    // Otherwise the values saved below would be those of the host followed before, and the
    // player's own would be lost.
    SHAREDSETTINGS_restore();
    const std::size_t end = std::min(description.find(kCommandLineBegins), description.size());
    // What the description leaves out has its built-in value on the host, so the start is from
    // those and not from the player's current values.
    Values values = builtInValues();
    for (const VarLine& line : VAR_readini(description.substr(0, end)).lines)
        if (isGood(line))
            values[line.name] = line.value.empty() ? std::nullopt : std::optional(VAR_parsevalue(line.value));

    OwnSettings& own = s_own.emplace();
    own.commandLine = VAR_getcommandline();
    std::vector<std::string> words = own.commandLine;
    // The player's own words for shared settings have to go, or applying the command line again
    // would override the host's. Words for all other settings stay.
    std::erase_if(words, [](const std::string& word) { return isShared(VAR_readword(word).name); });
    for (std::string_view rest = description.substr(std::min(end + 1, description.size())); !rest.empty();)
    {
        const std::string_view word = rest.substr(0, rest.find(kWordEnds));
        if (isGood(VAR_readword(word)))
            words.emplace_back(word);
        rest.remove_prefix(std::min(word.size() + 1, rest.size()));
    }
    VAR_setcommandline(std::move(words));

    const VarSource source(kHostOfLinkedGame);
    // Only settings that differ are saved and changed. The old value is read before put()
    // overwrites it.
    for (const auto& [name, value] : values)
        if (const auto before = VAR_getvalue(name); !isSame(before, value))
        {
            own.values[name] = before;
            put(name, value);
        }
}

void SHAREDSETTINGS_restore()
{
    if (!s_own)
        return;
    // Empties s_own while taking the values out, so a second call finds nothing to restore.
    const OwnSettings own = *std::exchange(s_own, std::nullopt);
    VAR_setcommandline(own.commandLine);
    for (const auto& [name, value] : own.values)
        put(name, value);
}

namespace
{

// How much control moves by itself is the player's own choice: of two, the guest chooses it for the away
// side.
constexpr const char* kGuestsChoice = "OPTIONS/AWAY_AUTO_SWITCH_LEVEL";

bool followGuest(std::int32_t level)
{
    // In any other mode nothing is exchanged, and that counts as success.
    if (COMM_get().mode() != Comm::Mode::peers)
        return true;
    if (!FECOMM_exchangeValue(level, InfoSender::guest))
        return false;
    // The host has followed nobody, so there may be no record yet. It gets the current command
    // line, which restoring then sets unchanged.
    if (!s_own)
        s_own.emplace(OwnSettings{.values = {}, .commandLine = VAR_getcommandline()});
    // Keeps an entry that following the host has already made: if the player had 1 and the host's
    // 2 is now in force, 1 remains the value to give back.
    s_own->values.try_emplace(kGuestsChoice, VAR_getvalue(kGuestsChoice));
    const SettingRule* const rule = CONFIG_findrule(kGuestsChoice);
    const VarSource source(kHostOfLinkedGame);
    VAR_setint(kGuestsChoice, rule ? rule->hold(level) : level);
    return true;
}

} // namespace

bool SHAREDSETTINGS_exchange()
{
    // The order matters: restoring brings back the player's own values, and the level is read
    // before following the host can replace it.
    SHAREDSETTINGS_restore();
    const std::int32_t ownLevel = VAR_getint(kGuestsChoice);
    const std::string own = SHAREDSETTINGS_describe();
    const auto bytes = std::as_bytes(std::span(own));
    std::vector<std::byte> block(bytes.begin(), bytes.end());
    if (!FECOMM_exchangeInfo(block))
        return false;
    // The host keeps its settings as they are; on the others the block is read as the host's
    // description.
    if (!COMM_get().isHost())
        SHAREDSETTINGS_follow({reinterpret_cast<const char*>(block.data()), block.size()});
    // Comes last, so that the guest's level replaces the one that the host's description has set.
    return followGuest(ownLevel);
}
