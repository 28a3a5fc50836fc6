// The definition of the running competition: everything that must survive a match, and from which the season
// is built again after it. A plain friendly has a definition as well, with two teams and no season.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace TM
{

// Values of TmControlImpl::definition. All other values are numbers of competition scripts
// (TeamSelect::selectKind).
inline constexpr int kNoCompetition = 0, kCustomDefinition = 20, kTournamentDefinition = 49,
                     kMatchWithoutSeason = 77;

// Kinds of competitions. The values from 0 to 13 are leagues and cups of clubs.
inline constexpr int kChampionshipKind = 14, kCustomKind = 15;

struct CompetitionEntry
{
    int fileIndex = 0;        // index in its script file
    bool continental = false; // whether that is the continental file, not the country's
    int kind = 0;             // kind of its fixtures; used in careers only
};

struct CompetitionHeader
{
    int kind = 0;
    std::vector<std::array<std::uint8_t, 3>> triples;
};

struct StoredResult
{
    std::uint8_t homeGoals = 0, awayGoals = 0, homeShootout = 0, awayShootout = 0;
    std::uint8_t mark = 0; // 1 if an extra goal decided a draw

    bool operator==(const StoredResult&) const = default;
};

struct PlacedTeam
{
    int slot = 0; // position of the match in the schedule
    int teamId = 0;

    bool operator==(const PlacedTeam&) const = default;
};

struct MatchOptions
{
    int difficulty = 0, halfLength = 0, injuries = 0, suspensions = 0;

    bool operator==(const MatchOptions&) const = default;
};

// The rules of a tournament that the user has made.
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

    bool active = false; // whether a season that is built from this definition enters the stored results
    int definition = kNoCompetition;
    int homeTeam = 0, awayTeam = 0; // of a single match, which has no season
    bool keepSeeds = false;         // whether the next competition uses the present seeds instead of new ones

    std::vector<int> userTeams;
    // The id of the profile that led each of them last, or kLedByGuest; 0 before its first match
    std::array<std::uint64_t, kMostUserTeams> leaders{};
    static constexpr std::uint64_t kLedByGuest = ~std::uint64_t(0);
    std::vector<CompetitionEntry> competitions;
    std::vector<CompetitionHeader> headers; // read from the scripts, one for each competition
    std::array<std::uint32_t, 36> seeds{};  // the first twelve are the seeds of the random streams
    int userDivision = 0, divisionCount = 0;

    std::vector<PlacedTeam> placedTeams; // opponents that the user has chosen for friendlies
    std::vector<StoredResult> results;   // in the order of the schedule

    std::array<std::uint8_t, 8> optionBytes{};
    MatchOptions matchOptions;
    CustomOptions customOptions;
};

} // namespace TM
