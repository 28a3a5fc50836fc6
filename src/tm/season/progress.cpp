// Moves qualifiers to their next groups, and draws the pairs.

#include "db/select.h"
#include "tm/control/control.h"
#include "tm/control/random.h"
#include "tm/modes/quor.h"
#include "tm/people/news.h"
#include "tm/people/statistics.h"
#include "tm/season/season.h"

namespace TM
{

// Numbers of the championship's draws, and of the draw at the beginning of a user's tournament.
static constexpr int kCustomDraw = 96, kPlayOffDraw = 97, kFinalsDraw = 98;

QuorUserStatus& QuorUserStatus::get()
{
    static QuorUserStatus status;
    return status;
}

void QuorUserStatus::add(int team)
{
    if (!std::ranges::count(teams, team))
        teams.push_back(team);
}

SeasonGroup* Season::groupOf(int competition, int groupNumber)
{
    const auto group = std::ranges::find_if(
        m_groups, [&](const SeasonGroup& one)
        { return one.competitionIndex == competition && one.groupNumber == groupNumber; });
    return group == m_groups.end() ? nullptr : &*group;
}

void Season::progressStages()
{
    for (SeasonGroup& group : m_groups)
        if (group.state == GroupState::playable && group.matchesRecorded == group.matchLimit)
            finishGroup(group);
}

void Season::finishGroup(SeasonGroup& group)
{
    if (group.qualifiers.empty())
        announceWinner(group);
    else
        moveQualifiers(group);
    group.state = GroupState::finished;
    if (!m_userTeams.empty() && std::ranges::count(group.teamIds, m_userTeams[0]))
        m_userGroup = std::size_t(&group - m_groups.data());
    StageProgress& stage = m_stages[group.competitionIndex][group.stage];
    stage.groupsDone++;
    if (stage.groupsDone == stage.groups && !group.qualifiers.empty())
        if (const SeasonGroup* const target =
                groupOf(group.competitionIndex, group.qualifiers.back().targetGroup))
            openSeededGroups(group.competitionIndex, target->stage);
}

void Season::announceWinner(SeasonGroup& group)
{
    if (group.stageType == StageType::league)
    {
        rankGroup(group);
        Event::get().addWinner(CompetitionEvent::leagueWon, group.competitionIndex, group.stage,
                               group.teamIds[group.rankOrder[0]]);
    }
    else if (group.stageType == StageType::knockoutTie && group.round == Round::final)
    {
        const auto slot = std::ranges::find(group.qualified, true);
        if (slot != group.qualified.end())
            Event::get().addWinner(CompetitionEvent::cupWon, group.competitionIndex, group.stage,
                                   group.teamIds[slot - group.qualified.begin()]);
    }
}

// Returns the team for each entry of the group's list of qualifiers.
std::vector<int> Season::pickQualifiers(SeasonGroup& group)
{
    if (group.stageType == StageType::draw)
        return seedingDraw(group);
    std::vector<int> teams;
    const auto winnerOfPair = [&](std::size_t pair)
    { return group.teamIds[2 * pair + (group.qualified[2 * pair] ? 0 : 1)]; };
    const bool decidedByTie = group.tieKind == TieKind::oneMatch || group.tieKind == TieKind::twoLegs;
    if (!isKnockout(group.stageType) && !decidedByTie)
        rankGroup(group);
    for (std::size_t i = 0; i < group.qualifiers.size(); i++)
        if (isKnockout(group.stageType))
            teams.push_back(2 * i + 1 < group.teamCount() ? winnerOfPair(i) : 0);
        else if (decidedByTie)
            teams.push_back(winnerOfPair(0));
        else
        {
            const auto rank = std::size_t(group.qualifiers[i].rank);
            teams.push_back(rank < group.teamCount() ? group.teamIds[group.rankOrder[rank]] : 0);
        }
    return teams;
}

void Season::moveQualifiers(SeasonGroup& group)
{
    const std::vector<int> teams = pickQualifiers(group);
    std::vector<int> out;
    std::ranges::copy_if(group.teamIds, std::back_inserter(out), [&](int id) { return isUserTeam(id); });
    for (std::size_t i = 0; i < std::min(teams.size(), group.qualifiers.size()); i++)
    {
        const Qualifier& qualifier = group.qualifiers[i];
        SeasonGroup* const target = groupOf(group.competitionIndex, qualifier.targetGroup);
        if (!target || qualifier.targetSlot >= int(target->teamCount()))
            continue;
        if (int& slot = target->teamIds[qualifier.targetSlot]; slot <= 0)
            slot = teams[i];
        std::erase(out, teams[i]);
        if (target->state == GroupState::filling && groupReady(*target))
            openGroup(*target);
    }
    m_eliminatedUsers += int(out.size());
    if (!m_replaying)
    {
        for (const int team : out)
            QuorUserStatus::get().add(team);
    }
}

void Season::openGroup(SeasonGroup& group)
{
    fillDrawSlots(group);
    drawGroupOrder(group);
    group.resetStandings();
    group.state = GroupState::playable;
    if (group.stageType == StageType::draw)
        return;
    auto& stageTeams = m_stages[group.competitionIndex][group.stage].teams;
    for (Fixture& fixture : m_fixtures)
        if (&m_groups[fixture.groupIndex] == &group)
        {
            assignTeams(fixture, group);
            for (const int team : {fixture.homeTeamId, fixture.awayTeamId})
                if (!std::ranges::count(stageTeams, team))
                    stageTeams.push_back(team);
        }
}

// Opens the groups of a stage that have no qualifiers. They wait until the stage before theirs is over.
void Season::openSeededGroups(int competition, int stage)
{
    for (SeasonGroup& group : m_groups)
        if (group.competitionIndex == competition && group.stage == stage &&
            group.state == GroupState::filling && group.seededPending)
            openGroup(group);
}

std::vector<int> Season::seedingDraw(const SeasonGroup& group)
{
    switch (group.groupNumber)
    {
    case kPlayOffDraw:
        return drawPlayOffs(group);
    case kFinalsDraw:
        return drawFinals(group);
    case kCustomDraw:
        return group.teamIds;
    default:
        return {};
    }
}

std::vector<int> Season::drawPlayOffs(const SeasonGroup& group)
{
    std::vector<int>& order = Quor::get().drawnOrder;
    if (!order.empty())
        return order;
    std::vector<int> left(group.teamIds.begin(),
                          group.teamIds.begin() +
                              std::ptrdiff_t(std::min(group.qualifiers.size(), group.teamCount())));
    while (!left.empty() && order.size() < Quor::kPlayOffTeams)
    {
        int& drawn = left[Random::get().next(RandomStream::seeding) % left.size()];
        order.push_back(drawn);
        drawn = left.back();
        left.pop_back();
    }
    return order;
}

// Distributes the finalists among pots of four: the strongest first, with some chance within each pot.
std::vector<int> Season::drawFinals(const SeasonGroup& group)
{
    constexpr int titleHolder = 1335; // id of a team that is always in the first pot
    constexpr int strongRank = 10;    // teams up to this rank can be exchanged at random
    constexpr std::size_t potSize = 4, sortedEnd = 10;
    std::vector<int>& finalists = Quor::get().finalsTeams;
    if (!finalists.empty())
    {
        resetLeagueRecords();
        return finalists;
    }
    struct Entry
    {
        int team, rank;
    };
    std::vector<Entry> list;
    const DB::RowSet teams = DB::SelectSorted("teams", "rank");
    for (std::size_t row = 0; row < teams.Count(); row++)
        if (const int id = teams.GetIntByName(row, "teamid"); std::ranges::count(group.teamIds, id))
            list.push_back({id, teams.GetIntByName(row, "rank")});
    const auto draw = [](std::size_t limit) { return Random::get().next(RandomStream::seeding) % limit; };

    const bool holderIsSecond = list.size() > potSize && list[1].team == titleHolder;
    const std::size_t first = holderIsSecond ? 2 : 1;
    std::size_t last = first;
    while (last + 1 < list.size() && list[last + 1].rank <= strongRank)
        last++;
    if (first < list.size() && list[first].rank <= strongRank && first < last)
        for (std::size_t i = first; i < std::min(potSize, list.size()); i++)
            std::swap(list[i], list[first + draw(last - first)]);
    if (holderIsSecond)
        std::swap(list[1], list[1 + draw(3)]);
    if (list.size() > potSize)
        std::ranges::stable_sort(list.begin() + potSize,
                                 list.begin() + std::ptrdiff_t(std::min(sortedEnd, list.size())), {},
                                 &Entry::rank);
    for (std::size_t pot = potSize; pot + potSize <= list.size(); pot += potSize)
        for (const std::size_t place : {pot, pot + 1})
            std::swap(list[place], list[pot + draw(potSize)]);
    for (const Entry& entry : list)
        finalists.push_back(entry.team);
    finalists.resize(std::min(finalists.size(), Quor::kFinalists));
    deleteAllStatistics();
    resetLeagueRecords();
    return finalists;
}

// The final tournament starts with new records.
void Season::resetLeagueRecords()
{
    for (TeamSeasonRecord& record : m_leagueRecords)
        record = {.teamId = record.teamId};
}

} // namespace TM
