#include "tm/control/team_select.h"

#include "system/print.h"
#include "tm/people/lookups.h"

namespace TM
{

namespace
{

constexpr int kCustomCountry = 20;
constexpr std::size_t kMostLinks = 500;

// The champions' cup has a fixed list of teams, which lies in this group.
constexpr std::size_t kChampionsGroup = 14;
constexpr int kChampions[] = {696,  568,  1876, 1877, 695, 1879, 688, 1881,
                              1882, 1041, 1043, 1053, 691, 698,  693, 697};

// Cups whose participants aren't the first groups of a country.
constexpr int kLowerDivisionsCup = 203, kFirstContinentalCup = 223, kSecondContinentalCup = 224,
              kChampionsCup = 226;

constexpr int kAllLeaguesCountry = 18;
// Definitions of the leagues that contain the teams of all countries (country number 18).
constexpr int kFirstAllLeagues = 46, kSecondAllLeagues = 47;

int countryGroups(int country)
{
    if (country <= 0 || country >= int(kCountryCompetitions.size()))
        return 0;
    return country == 1 ? 4 : country <= 5 ? 2 : 1;
}

} // namespace

TeamSelect& TeamSelect::get()
{
    static TeamSelect selection;
    return selection;
}

int TeamSelect::selectKind(CompetitionMode newMode, int key)
{
    mode = newMode;
    competitionKey = key;
    if (mode == CompetitionMode::custom)
    {
        definitionNumber = country = kCustomCountry;
        division = relegationCount = replaceGroup = 0;
        yellowCardLimit = kYellowCardLimit;
        return definitionNumber;
    }
    const bool career = mode == CompetitionMode::career;
    if (!career && mode != CompetitionMode::season && mode != CompetitionMode::tournament &&
        mode != CompetitionMode::quor)
        return 0;
    const auto kind = std::ranges::find(kCompetitionKinds, key, &CompetitionKind::key);
    if (kind == std::end(kCompetitionKinds))
        return 0;
    definitionNumber = career ? kind->country : kind->definition;
    country = kind->country;
    division = kind->division;
    relegationCount = kind->relegated;
    yellowCardLimit = kind->yellowCardLimit;
    replaceGroup = kind->replacementGroup;
    return definitionNumber;
}

void TeamSelect::clearSelection()
{
    selectionValid = listBuilt = teamChanged = false;
    listedCount = replaceGroup = 0;
}

void TeamSelect::setGroup(std::size_t group, int value, std::span<const int> teams)
{
    if (teams.size() > TeamGroup::kMostTeams)
        PRINT_message("TeamSelect - group %zu takes %zu of %zu teams\n", group, TeamGroup::kMostTeams,
                      teams.size());
    const auto taken = teams.first(std::min(teams.size(), TeamGroup::kMostTeams));
    groups[group] = {true, value, {taken.begin(), taken.end()}};
}

void TeamSelect::readLeagueTeamLinks()
{
    m_leagueTeamLinks.clear();
    for (const int league : kLinkedLeagues)
        for (const int team : leagueTeamLinks(league))
            if (m_leagueTeamLinks.size() < kMostLinks)
                m_leagueTeamLinks.push_back({league, team});
}

int TeamSelect::leagueOfTeam(int teamId) const
{
    const auto link = std::ranges::find(m_leagueTeamLinks, teamId, &ListedTeam::teamId);
    return link == m_leagueTeamLinks.end() ? 0 : link->leagueId;
}

void TeamSelect::setUpGroups()
{
    if (teamChanged || country < 1 || country > kAllLeaguesCountry)
        return;
    const auto read = [&](std::size_t group, int league)
    { setGroup(group, league, leagueTeamLinks(league)); };
    if (country < kAllLeaguesCountry)
        for (std::size_t group = 0; group < std::size_t(countryGroups(country)); group++)
            read(group, kCountryCompetitions[country][group]);
    else if (definitionNumber == kFirstAllLeagues)
        read(0, 79);
    else if (definitionNumber == kSecondAllLeagues)
        read(0, 76);
}

void TeamSelect::ensureGroups()
{
    if (selectionValid)
        return;
    setUpGroups();
    if (!teamChanged)
        setGroup(kChampionsGroup, 1, kChampions);
}

TeamSelect::TeamList TeamSelect::listTeams(int key)
{
    const bool tournament = mode == CompetitionMode::tournament;
    selectKind(mode, key);
    if (!teamChanged)
        ensureGroups();
    TeamList list;
    const auto add = [&](const TeamGroup& group, std::size_t most)
    {
        for (const int team : std::span(group.teams).first(std::min(most, group.teams.size())))
            list.teams.push_back({leagueOfTeam(team), team});
        groupSizes.push_back(int(group.teams.size()));
    };
    groupSizes.clear();
    if (!tournament)
        add(groups[replaceGroup], leagueTeamLinks(key).size());
    else if (key == kLowerDivisionsCup)
        for (const std::size_t group : {2, 3})
            add(groups[group], TeamGroup::kMostTeams);
    else if (key == kFirstContinentalCup || key == kSecondContinentalCup || key == kChampionsCup)
        add(groups[replaceGroup], TeamGroup::kMostTeams);
    else
        for (int group = 0; group < countryGroups(country); group++)
            add(groups[group], TeamGroup::kMostTeams);
    list.count = tournament ? relegationCount : int(list.teams.size());
    listBuilt = true;
    listedCount = list.count;
    return list;
}

bool TeamSelect::replaceTeam(int position, int teamId)
{
    std::size_t group = std::size_t(replaceGroup);
    if (mode == CompetitionMode::tournament)
    {
        if (competitionKey == kLowerDivisionsCup)
            return false;
        if (competitionKey != kFirstContinentalCup && competitionKey != kSecondContinentalCup &&
            competitionKey != kChampionsCup)
        {
            group = 0;
            while (group < groupSizes.size() && position >= groupSizes[group])
                position -= groupSizes[group++];
        }
    }
    if (group >= kGroups || position < 0 || position >= int(groups[group].teams.size()))
        return false;
    groups[group].teams[position] = teamId;
    teamChanged = true;
    return true;
}

} // namespace TM
