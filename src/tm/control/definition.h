// The definition of the competition that runs: all that outlives a match, from which the season is built
// again afterwards. A plain friendly has a definition too, with two teams and no season.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace TM
{

// TmControlImpl::definition. Other numbers select a competition script (TeamSelect::selectKind).
inline constexpr int kNoCompetition = 0, kCustomDefinition = 20, kTournamentDefinition = 49,
                     kMatchWithoutSeason = 77;

// What kind of competition a fixture belongs to. Other values between 0 and 13 are leagues and cups of clubs.
inline constexpr int kChampionshipKind = 14, kCustomKind = 15;

struct CompetitionEntry
{
    int fileIndex = 0;        // within its script
    bool continental = false; // comes from the continental script instead of the country's
    int kind = 0;             // of its fixtures, in a career
};

struct CompetitionHeader
{
    int kind = 0;
    std::vector<std::array<std::uint8_t, 3>> triples;
};

struct StoredResult
{
    std::uint8_t homeGoals = 0, awayGoals = 0, homeShootout = 0, awayShootout = 0;
    std::uint8_t mark = 0; // 1 when an extra goal has decided a draw

    bool operator==(const StoredResult&) const = default;
};

struct PlacedTeam
{
    int slot = 0; // in the schedule
    int teamId = 0;

    bool operator==(const PlacedTeam&) const = default;
};

struct MatchOptions
{
    int difficulty = 0, halfLength = 0, injuries = 0, suspensions = 0;

    bool operator==(const MatchOptions&) const = default;
};

// How a custom tournament is played.
struct CustomOptions
{
    int extraTime = 0, awayGoals = 0;
    int groupLegs = 0, knockoutLegs = 0, finalLegs = 0;
    int format = 0, teamCount = 0;

    bool operator==(const CustomOptions&) const = default;
};

struct TmControlImpl
{
    static constexpr std::size_t kMostUserTeams = 8, kMostCompetitions = 8, kMostPlaced = 50,
                                 kMostResults = 1000;

    bool active = false; // the next season built from this definition repeats the stored results
    int definition = kNoCompetition;
    int homeTeam = 0, awayTeam = 0; // of a match without a season
    bool keepSeeds = false;         // the next competition draws with the seeds that are there

    std::vector<int> userTeams;
    std::vector<CompetitionEntry> competitions;
    std::vector<CompetitionHeader> headers; // read from the scripts, in the order of the competitions
    std::array<std::uint32_t, 36> seeds{};  // the first twelve seed the random streams
    int userDivision = 0, divisionCount = 0;

    std::vector<PlacedTeam> placedTeams; // opponents that the user has chosen
    std::vector<StoredResult> results;   // in the order of the schedule

    std::array<std::uint8_t, 8> optionBytes{};
    MatchOptions matchOptions;
    CustomOptions customOptions;
};

} // namespace TM
