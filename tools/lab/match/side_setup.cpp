/*
 * Reads options that make the two sides uneven and applies them in two stages. parse checks the
 * ranges, applyBeforeStart writes levels and attack settings, and applyBeforeFirstPeriod takes
 * players off, so it needs the side on the pitch. A pair left at kAsUsual changes nothing.
 */
#include "lab/match/side_setup.h"

#include "ai/team/levels.h"
#include "match/core/match.h"
#include "match/core/player_frame.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "system/number.h"

namespace Lab
{
namespace
{

// Reads "A,B". Returns false if an option was given that is no such pair up to `most`.
bool readPair(const Arguments& arguments, const char* option, int most, std::array<int, 2>& pair)
{
    // A missing option is no error and leaves the pair as it was.
    if (!arguments.has(option))
        return true;
    const std::string text = arguments.value(option);
    const std::size_t comma = text.find(',');
    // Without a comma this reads the whole text and the second number stays empty, so "1" is
    // refused and "1,2" accepted.
    const auto home = NUMBER_read<int>(text.substr(0, comma));
    const auto away = comma == text.npos ? std::nullopt : NUMBER_read<int>(text.substr(comma + 1));
    if (home && away && std::min(*home, *away) >= 0 && std::max(*home, *away) <= most)
        return pair = {*home, *away}, true;
    std::fprintf(stderr, "%s takes two numbers from 0 to %d, such as 1,%d\n", option, most, most);
    return false;
}

} // namespace

std::optional<SideSetup> SideSetup::parse(const Arguments& arguments)
{
    constexpr int kTopLevel = DifficultyState::kLevels - 1, kLastAttack = 2, kMostMissing = 4;
    SideSetup setup;
    setup.missing = arguments.number("--missing", 0);
    if (!readPair(arguments, "--levels", kTopLevel, setup.levels) ||
        !readPair(arguments, "--attacks", kLastAttack, setup.attacks))
        return {};
    if (setup.missing < 0 || setup.missing > kMostMissing)
        return std::fprintf(stderr, "--missing takes up to %d\n", kMostMissing), std::nullopt;
    return setup;
}

std::string SideSetup::asOptions() const
{
    std::string text;
    for (const auto& [option, pair] : {std::pair(" --levels ", levels), {" --attacks ", attacks}})
        if (pair[0] != kAsUsual)
            text += option + std::to_string(pair[0]) + "," + std::to_string(pair[1]);
    return missing ? text + " --missing " + std::to_string(missing) : text;
}

void SideSetup::applyBeforeStart() const
{
    for (const std::size_t side : {0, 1})
    {
        if (levels[side] != kAsUsual)
            match().difficulty.sideLevels[side] = levels[side];
        if (attacks[side] != kAsUsual)
            TEAMSHEET_get(int(side)).initialSettings.attack = attacks[side];
    }
}

void SideSetup::applyBeforeFirstPeriod() const
{
    MatchTeam& team = match().teams[0];
    // Only side 0 loses players. The last one is looked up anew each round, because the removal
    // changes the list.
    for (int i = 0; i < missing; i++)
    {
        MatchPlayer& last = *team.onPitch().back();
        LINEUP_removePlayer(team, last);
        PLAYER_parkOffPitch(last);
    }
}

} // namespace Lab
