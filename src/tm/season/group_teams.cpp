#include "tm/control/random.h"
#include "tm/control/team_select.h"
#include "tm/season/group.h"

namespace TM
{

static std::span<const int> selectTeams(const TeamRule& rule)
{
    constexpr int lastOnes = 2, fromPlace = 3;
    if (rule.group < 0 || rule.group >= int(TeamSelect::kGroups) || rule.count <= 0)
        return {};
    const std::span<const int> teams = TeamSelect::get().groups[rule.group].teams;
    const std::size_t count = std::min(std::size_t(rule.count), teams.size());
    if (rule.selection < lastOnes)
        return teams.first(count);
    if (rule.selection == lastOnes)
        return teams.last(count);
    const std::size_t first = std::min(std::size_t(rule.selection - fromPlace), teams.size());
    return teams.subspan(first, std::min(count, teams.size() - first));
}

void fillGroupTeams(SeasonGroup& group)
{
    constexpr int userTeams = 11; // their group of TeamSelect sets the number of teams
    std::vector<int> found;
    for (const TeamRule& rule : group.rules)
    {
        const auto teams = selectTeams(rule);
        found.insert(found.end(), teams.begin(), teams.end());
    }
    found.resize(std::min(found.size(), SeasonGroup::kMostTeams));
    group.seededPending = false;
    if (group.takesSeeds)
    {
        group.seededPending = group.seedsForAll == int(group.teamCount());
        group.seededTeams = std::move(found);
        return;
    }
    if (group.rules.size() == 1 && group.rules[0].group == userTeams)
        group.setTeamCount(std::size_t(group.rules[0].count));
    for (std::size_t slot = 0; slot < group.teamCount(); slot++)
        group.teamIds[slot] = slot < found.size() ? found[slot] : 0;
    group.teamsKnown = true;
    drawGroupOrder(group);
}

void drawGroupOrder(SeasonGroup& group)
{
    if (!group.drawsOrder || group.teamIds.empty() || group.teamIds[0] == 0)
        return;
    std::vector<int> left;
    std::ranges::copy_if(group.teamIds, std::back_inserter(left), [](int id) { return id > 0; });
    for (int& team : group.teamIds)
    {
        const std::uint32_t number = Random::get().next(RandomStream::draws);
        if (left.empty())
        {
            team = 0;
            continue;
        }
        const auto drawn = left.begin() + std::ptrdiff_t(number % left.size());
        team = *drawn;
        left.erase(drawn);
    }
}

} // namespace TM
