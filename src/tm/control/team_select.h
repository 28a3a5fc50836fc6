// Stores which competition is played and which teams take part. The teams lie in numbered groups, which the
// menus can change before the competition begins, and from which the season fills its tables.
#pragma once

#include "match/core/competition.h"
#include "tm/control/competition_kinds.h"

#include <array>
#include <span>
#include <vector>

namespace TM
{

struct TeamGroup
{
    static constexpr std::size_t kMostTeams = 100;

    bool used = false;
    int groupValue = 0; // database id of the league or cup that the teams come from
    std::vector<int> teams;

    bool operator==(const TeamGroup&) const = default;
};

class TeamSelect
{
public:
    static constexpr std::size_t kGroups = 15;
    static constexpr int kYellowCardLimit = 2; // for competitions that don't define another one

    static TeamSelect& get();

    // The chosen competition; the members are those of CompetitionKind (competition_kinds.h).
    CompetitionMode mode = CompetitionMode::none;
    int definitionNumber = 0, country = 0, division = 0;
    int competitionKey = 0;
    int relegationCount = 0;
    int yellowCardLimit = kYellowCardLimit;
    int replaceGroup = 0;
    std::array<int, 8> countryCompetitions{}; // database ids of the season's leagues and cups

    std::array<TeamGroup, kGroups> groups;
    // Whether the groups were set by the user or a saved game; then they aren't read from the database again.
    bool selectionValid = false;
    bool teamChanged = false; // the user has replaced a team

    // The result of the last listTeams().
    bool listBuilt = false;
    int listedCount = 0;
    std::vector<int> groupSizes;

    // Selects a competition. Returns the number of its definition, or 0 if there is none with this key.
    int selectKind(CompetitionMode newMode, int key);
    void clearSelection(); // discards the user's changes
    void setGroup(std::size_t group, int value, std::span<const int> teams);

    void readLeagueTeamLinks();
    int leagueOfTeam(int teamId) const; // 0 if the team has none

    // Fills the groups of the chosen country, unless the user or a saved game has set them.
    void ensureGroups();

    struct ListedTeam
    {
        int leagueId, teamId;
    };
    struct TeamList
    {
        int count = 0; // the number that menus show; for a cup, that of its participants
        std::vector<ListedTeam> teams;
    };
    TeamList listTeams(int key);
    // Replaces the team at this position of the last list. Returns false if that position can't be changed.
    bool replaceTeam(int position, int teamId);

private:
    void setUpGroups();

    std::vector<ListedTeam> m_leagueTeamLinks;
};

} // namespace TM
