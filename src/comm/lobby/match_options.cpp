#include "comm/lobby/match_options.h"

#include "comm/service/tag_field.h"
#include "file/config.h"
#include "file/setting_rules.h"
#include "system/print.h"

namespace Comm
{

namespace
{

constexpr std::array<const char*, 3> kTournamentNames = {"TOURNEYID", "ROUNDID", "GAMEID"};

std::string_view tagOf(std::string_view setting)
{
    return setting.substr(setting.find('/') + 1);
}

std::array<int, 3> numbersOf(const LobbyTournament& tournament)
{
    return {tournament.tournament, tournament.round, tournament.game};
}

} // namespace

LobbyMatchOptions LobbyMatchOptions::ofGame(const LobbyTournament& tournament)
{
    LobbyMatchOptions options{.tournament = tournament};
    for (std::size_t i = 0; i < kSettings.size(); ++i)
        options.values[i] = VAR_getint(kSettings[i]);
    return options;
}

void LobbyMatchOptions::applyToGame() const
{
    for (std::size_t i = 0; i < kSettings.size(); ++i)
        VAR_setint(kSettings[i], values[i]);
}

std::string LobbyMatchOptions::text() const
{
    std::array<char, 512> text{};
    for (std::size_t i = 0; i < kSettings.size(); ++i)
        TagFieldPutInt(text, tagOf(kSettings[i]), values[i]);
    if (tournament.isSet())
        for (std::size_t i = 0; i < kTournamentNames.size(); ++i)
            TagFieldPutInt(text, kTournamentNames[i], numbersOf(tournament)[i]);
    return text.data();
}

std::optional<LobbyMatchOptions> LobbyMatchOptions::parse(std::string_view text)
{
    if (!text.ends_with('\n'))
        return {};
    LobbyMatchOptions options;
    for (std::size_t i = 0; i < kSettings.size(); ++i)
    {
        const TagValue value = TagFieldFind(text, tagOf(kSettings[i]));
        if (!value)
            return {};
        const SettingRule* const rule = CONFIG_findrule(kSettings[i]);
        const int number = TagFieldGetInt(value);
        options.values[i] = rule ? rule->hold(number) : number;
    }
    const auto number = [&](std::size_t i)
    { return TagFieldGetInt(TagFieldFind(text, kTournamentNames[i]), -1); };
    options.tournament = {number(0), number(1), number(2)};
    return options;
}

void LobbyMatchOptions::print() const
{
    for (std::size_t i = 0; i < kSettings.size(); ++i)
        PRINT_message("%s = %d\n", tagOf(kSettings[i]).data(), values[i]);
    if (tournament.isSet())
        for (std::size_t i = 0; i < kTournamentNames.size(); ++i)
            PRINT_message("%s = %d\n", kTournamentNames[i], numbersOf(tournament)[i]);
}

} // namespace Comm
