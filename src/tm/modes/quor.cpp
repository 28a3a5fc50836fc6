/*
 * Keeps the groups, the users' teams and the drawn lists of the championship, and starts it. The
 * groups are the usual ones, or come from drawGroups, setGroupTeam or a saved season. start copies
 * them to TeamSelect and then hands over to CompetitionControl, so groups and user teams must be
 * set before it; takeLoadedSeason goes the opposite way.
 */
#include "tm/modes/quor.h"

#include "system/print.h"
#include "system/random.h"
#include "tm/control/build_definition.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/people/morale.h"

namespace TM
{

namespace
{

constexpr Quor::Groups kDefaultGroups{{{1335, 1361, 1342, 1329, 1349},
                                       {1356, 1331, 105013, 1352, 100601},
                                       {1330, 105035, 1322, 1350, 1324},
                                       {1363, 1344, 1886, 1353, 105042},
                                       {1337, 1341, 1359, 1346, 1333},
                                       {1338, 1362, 1366, 1321, 110081},
                                       {1318, 1365, 1360, 105022, 1345},
                                       {1327, 1328, 1325, 1332, 1320},
                                       {1343, 1367, 1334, 110082, 1323},
                                       {1364, 1357, 1355, 1319, 1336}}};

// The same fifty teams, sorted by strength. Each group gets two teams of the first pot, two of the second and
// one of the third.
struct Pot
{
    std::vector<int> teams;
    // endPlace is exclusive: the first pot fills places 0 and 1, the second 2 and 3, the third
    // place 4.
    std::size_t firstPlace, endPlace; // places in a group
};
const Pot kPots[] = {{{1335, 1363, 1362, 1330,   1337,   1355, 1356, 1343, 1325, 1365,
                       1357, 1328, 1331, 105035, 110082, 1353, 1318, 1361, 1366, 1352},
                      0,
                      2},
                     {{1322, 1359,   1360, 1342, 1364, 1341, 1327,   1334, 1338,   1886,
                       1329, 105013, 1324, 1367, 1332, 1344, 110081, 1336, 105022, 1346},
                      2,
                      4},
                     {{1321, 1350, 1319, 1333, 1323, 1345, 105042, 1349, 100601, 1320}, 4, 5}};

} // namespace

// The initialiser runs once, on the first call, and puts the usual groups in place of the zeros
// that m_groups starts with.
Quor& Quor::get()
{
    static Quor record = []
    {
        Quor fresh;
        fresh.resetTeamList();
        return fresh;
    }();
    return record;
}

void Quor::resetTeamList()
{
    m_userTeams.clear();
    finalsTeams.clear();
    drawnOrder.clear();
    copyDefaultTeams();
}

void Quor::copyDefaultTeams()
{
    m_groups = kDefaultGroups;
}

// Works on copies of the pots, because a drawn team is erased so that it can't come up twice. The
// pots hold 20, 20 and 10 teams, exactly what ten groups take, so the modulo below never meets an
// empty pot. Whoever changes a pot or kGroups must keep this balance.
void Quor::drawGroups()
{
    std::array<std::vector<int>, std::size(kPots)> left;
    for (std::size_t pot = 0; pot < left.size(); pot++)
        left[pot] = kPots[pot].teams;
    for (auto& group : m_groups)
        for (std::size_t pot = 0; pot < left.size(); pot++)
            for (std::size_t place = kPots[pot].firstPlace; place < kPots[pot].endPlace; place++)
            {
                const auto drawn = left[pot].begin() + std::ptrdiff_t(RAND_next() % left[pot].size());
                group[place] = *drawn;
                left[pot].erase(drawn);
            }
}

// Gives nothing for a team outside the groups; with the usual groups, that includes the host.
std::optional<std::size_t> Quor::findGroupOfTeam(int teamId) const
{
    for (std::size_t group = 0; group < kGroups; group++)
        if (std::ranges::count(m_groups[group], teamId))
            return group;
    return {};
}

void Quor::setUserTeams(std::span<const int> teams)
{
    const auto taken = teams.first(std::min(teams.size(), TmControlImpl::kMostUserTeams));
    m_userTeams.assign(taken.begin(), taken.end());
}

bool Quor::hasUserTeam(int teamId) const
{
    return std::ranges::count(m_userTeams, teamId) > 0;
}

// Groups 0 to 9 are the real ones, 10 holds just the host and 11 the users' teams.
// takeLoadedSeason relies on the first ten.
void Quor::fillTeamSelect() const
{
    constexpr std::size_t hostGroup = kGroups, userGroup = kGroups + 1;
    TeamSelect& selection = TeamSelect::get();
    for (std::size_t group = 0; group < kGroups; group++)
        selection.setGroup(group, 0, m_groups[group]);
    selection.setGroup(hostGroup, 0, std::array{kHost});
    selection.setGroup(userGroup, 0, m_userTeams);
}

void Quor::takeLoadedSeason()
{
    const TeamSelect& selection = TeamSelect::get();
    // A group is copied only if it has exactly five teams. This protects the fixed array from an
    // overrun, and other groups keep their current teams.
    for (std::size_t group = 0; group < kGroups; group++)
        if (const std::vector<int>& teams = selection.groups[group].teams; teams.size() == kGroupTeams)
            std::ranges::copy(teams, m_groups[group].begin());
    setUserTeams(CompetitionControl::get().definition().userTeams);
}

bool Quor::start()
{
    CompetitionControl& control = CompetitionControl::get();
    // Comes first, so that a refusal leaves the morale, the seeds and the drawn lists as they
    // were.
    if (!control.makeWay("quor"))
        return false;
    ProgressIndicator::get().start(100);
    Morale::get().reset();
    newSeeds(control.definition()); // the players' initial morale is drawn before the competition begins
    control.definition().keepSeeds = true;
    for (const int team : m_userTeams | std::views::take(Morale::kMostTeams))
        initTeamMorale(team);
    // These lists belong to the previous championship and must be empty before the new one starts.
    finalsTeams.clear();
    drawnOrder.clear();
    fillTeamSelect();
    const bool started = control.start(kChampionshipKey, m_userTeams);
    // Set even if the start failed, so the progress doesn't stop halfway.
    ProgressIndicator::get().percent = 100;
    return started;
}

} // namespace TM
