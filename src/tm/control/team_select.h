// Which competition is played and which teams take part in it. The menus change the groups before a
// competition starts; the season fills its tables and draws from them.
#pragma once

#include "tm/control/competition_kinds.h"
#include "tm/control/modes.h"

#include <array>
#include <span>
#include <vector>

namespace TM
{

struct TeamGroup
{
    static constexpr std::size_t kMostTeams = 100;

    bool used = false;
    int groupValue = 0; // the league or cup that the teams come from
    std::vector<int> teams;

    bool operator==(const TeamGroup&) const = default;
};

class TeamSelect
{
public:
    static constexpr std::size_t kGroups = 15;
    static constexpr int kYellowCardLimit = 2; // unless the competition has its own

    static TeamSelect& get();

    // The competition that was chosen, a row of competition_kinds.h.
    CompetitionMode mode = CompetitionMode::none;
    int definitionNumber = 0, country = 0, division = 0;
    int competitionKey = 0;
    int relegationCount = 0;
    int yellowCardLimit = kYellowCardLimit;
    int replaceGroup = 0;
    std::array<int, 8> countryCompetitions{}; // the league or cup behind each competition of the season

    std::array<TeamGroup, kGroups> groups;
    bool selectionValid = false; // the groups were set or loaded, and are not read from the database again
    bool teamChanged = false;    // the user has replaced a team

    // The last list of teams.
    bool listBuilt = false;
    int listedCount = 0;
    std::vector<int> groupSizes;

    // Chooses a competition and returns the number of its definition, or 0 when there is none with that key.
    int selectKind(CompetitionMode newMode, int key);
    void clearSelection(); // forgets what the user has changed
    void setGroup(std::size_t group, int value, std::span<const int> teams);

    void readLeagueTeamLinks();
    int leagueOfTeam(int teamId) const; // 0 for a team without a league

    void
    ensureGroups(); // fills the groups of the chosen country, unless the user or a saved game has set them

    struct ListedTeam
    {
        int leagueId, teamId;
    };
    struct TeamList
    {
        int count = 0; // as menus show it: a cup says how many teams it takes
        std::vector<ListedTeam> teams;
    };
    TeamList listTeams(int key);
    // Exchanges the team at that place of the last list. Returns false for a place that can't be changed.
    bool replaceTeam(int position, int teamId);

private:
    void setUpGroups();

    std::vector<ListedTeam> m_leagueTeamLinks;
};

} // namespace TM
