// Answers the questions of menus and matches about the season.

#include "tm/season/outlook.h"
#include "tm/season/season.h"

namespace TM
{

static void copyTo(FixtureInfo& info, const Fixture& fixture)
{
    info = {};
    static_cast<Fixture&>(info) = fixture;
    info.valid = true;
}

bool Season::findNextFixtureOfDay(DateKey matchDay, FixtureInfo& info)
{
    while (m_queryCursor < m_schedule.size())
        if (const Fixture& fixture = at(int(m_queryCursor++));
            fixture.matchDay() == matchDay && fixture.hasBothTeams())
        {
            copyTo(info, fixture);
            return true;
        }
    return false;
}

bool Season::findNextFixtureOfTeam(int teamId, FixtureInfo& info)
{
    while (m_queryCursor < m_schedule.size())
        if (const Fixture& fixture = at(int(m_queryCursor++));
            teamId == 0 || fixture.homeTeamId == teamId || fixture.awayTeamId == teamId)
        {
            copyTo(info, fixture);
            info.teamSide = teamId != 0 && fixture.awayTeamId == teamId;
            return true;
        }
    return false;
}

std::optional<DateKey> Season::nextDay(FixtureInfo& info)
{
    if (m_queryCursor >= m_schedule.size())
        return {};
    copyTo(info, at(int(m_queryCursor)));
    while (m_queryCursor < m_schedule.size() && at(int(m_queryCursor)).matchDay() == info.matchDay())
        m_queryCursor++;
    return info.matchDay();
}

static std::optional<DateKey> markedDayFrom(const Season& season, int position, FixtureInfo* info)
{
    for (; position < int(season.fixtureCount()); position++)
        if (const Fixture& fixture = season.at(position); fixture.isUserFixture())
        {
            if (info)
                copyTo(*info, fixture);
            return fixture.matchDay();
        }
    return {};
}

std::optional<DateKey> Season::nextMarkedDay(FixtureInfo* info) const
{
    return markedDayFrom(*this, m_position, info);
}

std::optional<DateKey> Season::markedDayAfterPosition(FixtureInfo* info) const
{
    return markedDayFrom(*this, m_position + 1, info);
}

bool Season::previousFixture(FixtureInfo& info) const
{
    info = {};
    if (m_over || m_position == 0)
        return false;
    copyTo(info, at(m_position - 1));
    return true;
}

bool Season::currentFixture(FixtureInfo& info) const
{
    info = {};
    if (m_over || m_position >= int(fixtureCount()))
        return false;
    copyTo(info, at(m_position));
    return true;
}

const Fixture* Season::findFixtureOfRound(int competition, Round round)
{
    while (m_searchCursor < m_fixtures.size())
        if (const Fixture& fixture = m_fixtures[m_searchCursor++];
            fixture.competitionIndex == competition && fixture.round == round)
            return &fixture;
    return nullptr;
}

const Fixture* Season::findFixtureOfGroup(int competition, int groupNumber)
{
    while (m_searchCursor < m_fixtures.size())
        if (const Fixture& fixture = m_fixtures[m_searchCursor++];
            fixture.competitionIndex == competition && fixture.groupNumber == groupNumber)
            return &fixture;
    return nullptr;
}

const SeasonGroup* Season::findGroup(int competition, int groupNumber) const
{
    return const_cast<Season*>(this)->groupOf(competition, groupNumber);
}

int Season::userGroupWinner()
{
    const auto leader = m_userGroup ? tableRow(int(*m_userGroup), 0) : std::nullopt;
    return leader ? leader->teamId : 0;
}

int Season::winnerOfTie(int competition) const
{
    const Fixture* deciding = nullptr; // the final, or its second leg
    for (const Fixture& fixture : m_fixtures)
        if (fixture.competitionIndex == competition && fixture.round == Round::final &&
            (!deciding || deciding->leg == 1))
            deciding = &fixture;
    if (!deciding || !deciding->played)
        return m_eliminatedUsers == int(m_userTeams.size()) ? -1 : kNoChampionYet;
    const bool exchanged = deciding->isSecondLeg();
    switch (deciding->winner)
    {
    case Winner::home:
        return exchanged ? deciding->awayTeamId : deciding->homeTeamId;
    case Winner::away:
        return exchanged ? deciding->homeTeamId : deciding->awayTeamId;
    case Winner::none:
        break;
    }
    return kNoChampionYet;
}

std::vector<Season::ListedStage> Season::stageList(int competition) const
{
    std::vector<ListedStage> stages;
    const SeasonGroup* lastTie = nullptr; // all ties of one round belong to one entry of the list
    for (std::size_t index = 0; index < m_groups.size(); index++)
    {
        const SeasonGroup& group = m_groups[index];
        if (group.competitionIndex != competition ||
            !(isLeague(group.stageType) || isKnockout(group.stageType)))
            continue;
        const bool tie = group.stageType == StageType::knockoutTie;
        if (!(tie && lastTie && lastTie->round == group.round))
            stages.push_back({.knockout = isKnockout(group.stageType)});
        lastTie = tie ? &group : nullptr;
        stages.back().firstGroup = int(index);
        stages.back().groupNumbers.push_back(group.groupNumber);
    }
    return stages;
}

std::optional<Standing> Season::tableRow(int groupIndex, int rank)
{
    if (groupIndex < 0 || groupIndex >= int(m_groups.size()))
        return {};
    SeasonGroup& group = m_groups[groupIndex];
    rankGroup(group);
    if (rank < 0 || rank >= int(group.teamCount()))
        return {};
    return group.standings[group.rankOrder[rank]];
}

std::array<int, 6> Season::standingOutlook(const Fixture& match, int side) const
{
    const SeasonGroup& group = m_groups[match.groupIndex];
    const int others = int(group.teamCount()) - 1;
    Pairing next{std::size_t(match.homeSlot), std::size_t(match.awaySlot)};
    if (side == 1)
        std::swap(next.team, next.opponent);
    if (!isLeague(match.stageType) || group.standings[next.team].played == 0)
        return {0, 0, 0, others, others, others};
    std::vector<int> points;
    for (const Standing& line : group.standings)
        points.push_back(line.points);
    std::vector<Pairing> later;
    for (const Fixture& fixture : m_fixtures)
        if (fixture.groupIndex == match.groupIndex && fixture.hasBothTeams() && !fixture.played &&
            fixture.schedulePosition != match.schedulePosition)
            later.push_back({std::size_t(fixture.homeSlot), std::size_t(fixture.awaySlot)});
    return groupOutlook(points, next, later);
}

int Season::pitchWear(int teamId) const
{
    const std::size_t index = indexOfTeam(teamId);
    return index < m_homeMatches.size() ? m_homeMatches[index] : 0;
}

static const TeamSeasonRecord& recordOf(const std::vector<TeamSeasonRecord>& records, std::size_t index)
{
    static const TeamSeasonRecord none;
    return index < records.size() ? records[index] : none;
}

const TeamSeasonRecord& Season::leagueRecord(int teamId) const
{
    return recordOf(m_leagueRecords, indexOfTeam(teamId));
}

const TeamSeasonRecord& Season::cupRecord(int teamId) const
{
    return recordOf(m_cupRecords, indexOfTeam(teamId));
}

void Season::scheduleImage(TmControlImpl& definition) const
{
    definition.results.clear();
    for (int position = 0; position < m_position; position++)
        definition.results.push_back(at(position).stored());
}

void Season::fillTableFields(FixtureInfo& info)
{
    const bool ownTable = info.stageType == StageType::friendlies ||
                          info.stageType == StageType::groupStage || info.stageType == StageType::openMatches;
    SeasonGroup& own = m_groups[info.groupIndex];
    if (isKnockout(info.stageType))
    {
        info.groupQualifiers = int(own.teamCount()) / 2;
        return;
    }
    SeasonGroup& table = ownTable ? own : m_groups[0];
    rankGroup(table);
    const auto fill = [&](FixtureSide& side, int teamId)
    {
        const auto slot = table.slotOf(teamId);
        if (!slot)
            return;
        const Standing& line = table.standings[*slot];
        side = {int(std::ranges::find(table.rankOrder, int(*slot)) - table.rankOrder.begin()),
                line.played,
                line.wins,
                line.draws,
                line.losses,
                line.points};
    };
    fill(info.home, info.homeTeamId);
    fill(info.away, info.awayTeamId);
    info.groupTeamCount = int(table.teamCount());
    info.groupQualifiers = int(table.qualifiers.size());
    info.groupLegs = table.legs;
}

} // namespace TM
