/*
 * Converts between the settings under one prefix and texts of NAME=value pairs. Texts are split by
 * forEachOption() and put together by appendOption(), while applyOption() is the way in for values
 * from texts and argument lists. Two sets of saved values, one for online matches and one for
 * competitions, tell BuildProfileString() which settings are overridden at the moment. They must
 * therefore be saved before the override and restored after it.
 */
#include "save/options.h"

#include "file/config.h"
#include "file/setting_rules.h"
#include "system/print.h"
#include "system/settings_search.h"

#include <algorithm>
#include <charconv>

namespace
{

constexpr std::string_view kPrefix = "OPTIONS/";

// Neither stored in profiles nor taken from them.
constexpr std::string_view kNotOfPlayers[] = {
    // set by a competition or by the match itself
    "AWAY_GOAL_RULE", "BESTOF3FINALGAME", "COMPTYPE", "GAMEENDINOT", "GAMEENDINPK", "GAMEMODE", "GAMENUMBER",
    "LEAGUEFINALGAME", "LEAGUEGAME", "LEG", "NUMRELEGATED", "OVERRIDE_COMPTYPE", "PREFABCUP", "PREFABLEAGUE",
    "QUOR_FRIENDLY", "QUOR_ROUND_16", "QVSO_GAME_TYPE", "RANKED", "ROUNDTYPE", "STARTROUNDTYPE",
    "SUSPENSIONS", "TEAMSTOGOTHROUGH", "TIEMODE", "WEATHER",
    // of the machine
    "QUALITY", "WIDESCREEN"};

// RANKED and TIEMODE are also in kNotOfPlayers, so for them this list matters to saving and
// restoring, not to profiles. The same holds for SUSPENSIONS in the list below.
constexpr std::string_view kOnlineOptions[] = {"HALF_LENGTH",
                                               "DIFFICULTY_LEVEL",
                                               "GAME_SPEED",
                                               "INJURIES",
                                               "BOOKINGS",
                                               "FATIGUE",
                                               "OFFSIDE",
                                               "RANKED",
                                               "POWERUPSPEED",
                                               "HOME_AUTO_SWITCH_LEVEL",
                                               "AWAY_AUTO_SWITCH_LEVEL",
                                               "TIEMODE"};

constexpr std::string_view kMatchOptions[] = {"DIFFICULTY_LEVEL", "HALF_LENGTH", "INJURIES", "SUSPENSIONS"};

// Arguments of "game_options" that are no options: switches, and what picture_options.h takes.
constexpr std::string_view kOtherArguments[] = {"PROFILEDIRTY", "SAVETOURN", "RESOLUTION", "FULLSCREEN",
                                                "BRIGHTNESS"};

// The comparison is exact and without the prefix, so a name that comes from outside must go
// through VAR_normalname() first.
bool belongsToPlayer(std::string_view name)
{
    return std::ranges::find(kNotOfPlayers, name) == std::end(kNotOfPlayers);
}

// Calls `use` for each "NAME=value" of an options text.
template<class Use>
void forEachOption(std::string_view text, const Use& use)
{
    while (!text.empty())
    {
        const std::string_view pair = text.substr(0, text.find('&'));
        // The 1 is for the '&', which the last pair lacks, hence the minimum. "A=1&B=2" loses 4
        // characters, then 3, and is empty.
        text.remove_prefix(std::min(pair.size() + 1, text.size()));
        // The first '=' divides the pair, so a value may contain more of them. A pair without one
        // is skipped.
        if (const std::size_t equals = pair.find('='); equals != pair.npos)
            use(pair.substr(0, equals), pair.substr(equals + 1));
    }
}

// False if there is no room.
bool appendOption(std::string& text, std::string_view name, std::string_view value)
{
    // The 2 stands for '&' and '='. With 4090 characters present, a name of 2 and a value of 1
    // just fit into 4095. An option that is refused does not end the list: a shorter one after it
    // may still fit.
    if (text.size() + name.size() + value.size() + 2 > Options::kLongestText)
    {
        PRINT_message("Options::BuildOptionsString - no room for %.*s\n", int(name.size()), name.data());
        return false;
    }
    if (!text.empty())
        text += '&';
    text.append(name).append("=").append(value);
    return true;
}

bool isNumber(std::string_view value)
{
    // The bool counts as 0 or 1, so a leading minus is cut off: "-5" leaves "5", and "-" leaves
    // nothing and is no number.
    const std::string_view digits = value.substr(value.starts_with('-'));
    return !digits.empty() && digits[0] >= '0' && digits[0] <= '9';
}

void applyOption(std::string_view name, std::string_view value)
{
    constexpr std::size_t kLongestName = 64;
    if (name.empty() || name.size() > kLongestName)
        return;
    const std::string setting = VAR_normalname(std::string(kPrefix).append(name));
    // A setting that exists keeps its type, whatever the value looks like. For a new one the value
    // decides: "12" makes a number, "abc" a text.
    const bool isText = VAR_exists(setting) ? VAR_getstring(setting) != nullptr : !isNumber(value);
    if (isText)
        return VAR_setstring(setting, value);
    // Stays 0 if the value does not begin with a number or does not fit into 32 bits, since
    // from_chars then leaves it alone. The setting's rule is applied to that 0 too.
    std::int32_t number = 0;
    std::from_chars(value.data(), value.data() + value.size(), number);
    const SettingRule* const rule = CONFIG_findrule(setting);
    VAR_setint(setting, rule ? rule->hold(number) : number);
}

} // namespace

Options& Options::Get()
{
    static Options options;
    return options;
}

// The result lies in m_text and is overwritten by the next call, so a caller that needs it for
// longer must copy it.
const std::string& Options::BuildOptionsString()
{
    m_text.clear();
    // A value with '&' or '=' in it is left out, because it could be mistaken for the text's own
    // separators.
    for (const VarEntry& entry : VAR_find(kPrefix))
        if (entry.value.find_first_of("&=") == std::string::npos && VAR_exists(entry.name))
            appendOption(m_text, std::string_view(entry.name).substr(kPrefix.size()), entry.value);
    return m_text;
}

std::string Options::BuildProfileString(std::string_view before)
{
    std::string text;
    for (const VarEntry& entry : VAR_find(kPrefix))
    {
        const std::string_view name = std::string_view(entry.name).substr(kPrefix.size());
        if (!belongsToPlayer(name) || !VAR_exists(entry.name))
            continue;
        // m_match has a value from saving to restoring, and during that time the setting holds the
        // competition's value, not the player's.
        const bool isCompetitions =
            m_match && std::ranges::find(kMatchOptions, name) != std::end(kMatchOptions);
        const bool isOnlineMatchs =
            m_online && std::ranges::find(kOnlineOptions, name) != std::end(kOnlineOptions);
        if (entry.source != "command line" && entry.source != kHostOfLinkedGame && !isCompetitions &&
            !isOnlineMatchs)
            appendOption(text, name, entry.value);
        else
            forEachOption(before,
                          [&](std::string_view known, std::string_view value)
                          {
                              // With a saved competition set, a live DIFFICULTY_LEVEL of 3 and
                              // "DIFFICULTY_LEVEL=1" in `before`, the profile gets 1. If `before`
                              // does not have the option, the profile's text goes without it.
                              if (known == name)
                                  appendOption(text, name, value);
                          });
    }
    return text;
}

void Options::ApplyOptionsString(std::string_view text)
{
    forEachOption(text, applyOption);
}

void Options::ApplyProfileString(std::string_view text)
{
    forEachOption(text,
                  [](std::string_view name, std::string_view value)
                  {
                      // Normalised for the test alone, as applyOption() does it again for the
                      // setting's full name.
                      if (belongsToPlayer(VAR_normalname(name)))
                          applyOption(name, value);
                  });
}

void Options::ApplyOptionsList(const FeArgs& arguments)
{
    for (const FeArgs::Pair& pair : arguments.pairs)
    {
        // Names and values are offsets into one buffer, where each ends with a null character.
        const char* const name = arguments.buffer.c_str() + pair.name;
        const std::string normal = VAR_normalname(name);
        if (std::ranges::find(kOtherArguments, normal) == std::end(kOtherArguments))
            applyOption(normal, arguments.buffer.c_str() + pair.value);
    }
}

Options::Saved Options::SaveOptions(std::span<const std::string_view> names)
{
    // The optional is filled even if none of the settings exists, since having a value is what
    // marks the options as saved.
    Saved saved(std::in_place);
    for (const std::string_view option : names)
        if (const std::string name = std::string(kPrefix).append(option); VAR_exists(name))
            saved->emplace_back(name, VAR_format(name));
    return saved;
}

void Options::RestoreOptions(Saved& saved)
{
    // Emptied before the values are set, so a second restore finds nothing and cannot undo later
    // changes.
    if (const Saved options = std::exchange(saved, std::nullopt))
        for (const auto& [name, value] : *options)
            VAR_set(name, VAR_parsevalue(value));
}

void Options::SaveOnlineOptions()
{
    // Replaces what an earlier call saved, so it must run while the player's own values are still
    // in force.
    m_online = SaveOptions(kOnlineOptions);
}

void Options::RestoreOnlineOptions()
{
    RestoreOptions(m_online);
}

void Options::SaveMatchOptions()
{
    // A second save would take the competition's values for the player's, and these would be lost.
    if (!m_match)
        m_match = SaveOptions(kMatchOptions);
}

void Options::RestoreMatchOptions()
{
    RestoreOptions(m_match);
}
