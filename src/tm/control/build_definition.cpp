#include "tm/control/build_definition.h"

#include "db/select.h"
#include "db/update.h"
#include "system/print.h"
#include "system/random.h"
#include "tm/control/random.h"
#include "tm/control/team_select.h"
#include "tm/modes/custom.h"

namespace TM
{

namespace
{

// The competitions of a career in each country.
struct CareerCountry
{
    int country, divisions;
    // Indices of the cups, in the country's script and in its row of kCountryCompetitions.
    std::vector<int> cups;
};
const CareerCountry kCareerCountries[] = {{1, 4, {4, 5}}, {2, 2, {2, 3}}, {3, 2, {2}},  {4, 2, {2}},
                                          {5, 2, {2}},    {6, 1, {1}},    {7, 1, {1}},  {9, 1, {1}},
                                          {10, 1, {1}},   {11, 1, {1}},   {12, 1, {1}}, {13, 1, {1}},
                                          {14, 1, {1}},   {15, 1, {}},    {16, 1, {1}}, {17, 1, {1}}};

constexpr int kFirstCupKind = 4;

// Resets the players' fatigue, morale and match ratings at the beginning of a competition.
void restPlayers(int teamId)
{
    constexpr int startingMorale = 75, startingRating = 5;
    const DB::RowSet links = DB::Select("teamplayerlinks", {"teamid", teamId});
    for (std::size_t row = 0; row < links.Count(); row++)
        DB::FieldRef::FromTable("playerstats", {"playerid", links.GetIntByName(row, "playerid")})
            .Apply({DB::ColumnSet("playermorale", startingMorale), DB::ColumnSet("fatigue", 0),
                    DB::ColumnSet("matchrating", startingRating)});
}

void addCareerCompetitions(TmControlImpl& definition)
{
    TeamSelect& selection = TeamSelect::get();
    const auto& competitions = kCountryCompetitions[selection.country];
    const auto career = std::ranges::find(kCareerCountries, definition.definition, &CareerCountry::country);
    definition.competitions = {{selection.division}};
    selection.countryCompetitions[0] = competitions[selection.division];
    definition.userDivision = selection.division;
    if (career == std::end(kCareerCountries))
    {
        definition.divisionCount = 1;
        return;
    }
    definition.divisionCount = career->divisions;
    for (const int cup : career->cups)
    {
        const std::size_t place = definition.competitions.size();
        definition.competitions.push_back({cup, false, kFirstCupKind + int(place) - 1});
        selection.countryCompetitions[place] = competitions[cup];
    }
}

void addCompetitions(TmControlImpl& definition)
{
    TeamSelect& selection = TeamSelect::get();
    definition.competitions.clear();
    switch (selection.mode)
    {
    case CompetitionMode::quor: // the schedule includes the friendlies of the users' teams
        definition.competitions = {{selection.division}, {selection.division + 1, false, kChampionshipKind}};
        break;
    case CompetitionMode::season:
    case CompetitionMode::tournament:
        definition.competitions = {{selection.country}};
        selection.countryCompetitions[0] = selection.competitionKey;
        break;
    case CompetitionMode::custom:
        for (const int stage : Custom::get().buildStageList())
            definition.competitions.push_back({stage});
        break;
    case CompetitionMode::career:
        addCareerCompetitions(definition);
        break;
    default:
        break;
    }
}

} // namespace

void buildDefinition(TmControlImpl& definition, int number, std::span<const int> teams)
{
    if (teams.size() > TmControlImpl::kMostUserTeams)
        PRINT_message("competition - only %zu of %zu teams are played by people\n",
                      TmControlImpl::kMostUserTeams, teams.size());
    teams = teams.first(std::min(teams.size(), TmControlImpl::kMostUserTeams));
    definition.definition = number;
    definition.userTeams.assign(teams.begin(), teams.end());
    if (teams.size() > 1)
    {
        definition.homeTeam = teams[0];
        definition.awayTeam = teams[1];
    }
    if (number == kMatchWithoutSeason)
        return;
    definition.leaders.fill(0);
    for (const int team : teams)
        restPlayers(team);
    definition.results.clear();
    if (!definition.keepSeeds)
        newSeeds(definition);
    TeamSelect::get().ensureGroups();
    addCompetitions(definition);
    definition.keepSeeds = false;
}

void newSeeds(TmControlImpl& definition)
{
    for (std::uint32_t& seed : definition.seeds)
        seed = RAND_next();
    Random::get().seed(definition.seeds);
}

void prepareSeason(TmControlImpl& definition)
{
    constexpr std::uint32_t kSpread = 0x9E3779B1;
    definition.active = true;
    // The seeds change with the number of matches played, or else every matchday would have the results of
    // the first. Only the draw of the groups keeps its seeds, because it is repeated each time.
    auto seeds = definition.seeds;
    for (std::size_t i = 0; i < seeds.size(); i++)
        if (RandomStream(i / Random::kLimbs) != RandomStream::draws)
            seeds[i] += std::uint32_t(definition.results.size()) * kSpread * std::uint32_t(i + 1);
    Random::get().seed(seeds);
}

} // namespace TM
