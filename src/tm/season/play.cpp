// Plays the season, fixture by fixture.

#include "db/select.h"
#include "match/core/setup.h"
#include "match/line_up/squad.h"
#include "tm/control/control.h"
#include "tm/people/condition.h"
#include "tm/people/injuries.h"
#include "tm/people/morale.h"
#include "tm/people/news.h"
#include "tm/people/simulated_match.h"
#include "tm/season/match_type.h"
#include "tm/season/results.h"
#include "tm/season/season.h"

namespace TM
{

ProgressIndicator& ProgressIndicator::get()
{
    static ProgressIndicator indicator;
    return indicator;
}

void ProgressIndicator::step()
{
    steps++;
    if (total > 0)
        percent = float(steps) * 100 / float(total);
}

Fixture* Season::current()
{
    return m_position < int(m_schedule.size()) ? &m_fixtures[m_schedule[m_position]] : nullptr;
}

void Season::moveOn()
{
    m_position++;
    passDays();
}

// Lets players recover until the day of the next fixture.
void Season::passDays()
{
    const Fixture* const next = current();
    if (!next)
        return;
    const int days = next->dayOffset - std::exchange(m_lastDayOffset, next->dayOffset);
    if (days > 0 && !m_replaying)
        restPlayers(days);
}

// On certain days of the championship, players of the users' teams are injured in training.
void Season::runDatedUpdates()
{
    constexpr SeasonDate days[] = {{20, 8, 0}, {3, 9, 0}, {11, 10, 0}, {12, 11, 0}, {4, 2, 1},   {18, 3, 1},
                                   {29, 4, 1}, {2, 6, 1}, {1, 9, 1},   {30, 9, 1},  {14, 11, 1}, {15, 4, 2}};
    if (CompetitionControl::get().mode() != CompetitionMode::quor || m_position == 0 || !current())
        return;
    const DateKey previous = at(m_position - 1).key, next = current()->key;
    const bool due = std::ranges::any_of(days, [&](const SeasonDate& day)
                                         { return dateKey(day) > previous && dateKey(day) < next; });
    if (due)
        rollSquadInjuries(m_userTeams);
}

// Suspensions aren't applied in friendlies between the championship's rounds.
static void applySuspensionsTo(const Fixture& fixture)
{
    MATCH_setup.suspensionsWaived = TMFE_isQuorMode() && isFriendly(fixture.stageType);
}

static bool canField11(int teamId)
{
    constexpr int fewest = 11;
    const DB::RowSet links = DB::Select("teamplayerlinks", {"teamid", teamId});
    int available = 0;
    for (std::size_t row = 0; row < links.Count() && available < fewest; row++)
        available += LINEUP_isPlayerAvailable(links.GetIntByName(row, "playerid"));
    return available == fewest;
}

// Processes the next fixture. Returns nothing if it was simulated or skipped.
std::optional<Advance> Season::step()
{
    Fixture* const fixture = current();
    if (!fixture)
        return {};
    applySuspensionsTo(*fixture);
    if (fixture->isUserFixture())
    {
        if (fixture->hasBothTeams() && !canField11(fixture->homeTeamId))
            return Advance::homeTooFew;
        if (fixture->hasBothTeams() && !canField11(fixture->awayTeamId))
            return Advance::awayTooFew;
        return Advance::userMatch;
    }
    runDatedUpdates();
    if (fixture->stageType == StageType::openMatches && !fixture->hasBothTeams())
        moveOn();
    else
        recordResult(*fixture, nullptr);
    return {};
}

// Adds the matches of the day to the news, before they are played.
void Season::announceMatchDay()
{
    const DateKey today = at(m_position).matchDay();
    if (std::exchange(m_announcedDay, today) == today)
        return;
    for (int position = m_position; position < int(m_schedule.size()) && at(position).matchDay() == today;
         position++)
        if (at(position).hasBothTeams())
            Event::get().postResultNews(at(position));
}

std::optional<Advance> Season::advance(FixtureInfo& info)
{
    info = {};
    if (m_over)
        return Advance::seasonOver;
    const std::optional<Advance> reached = step();
    ProgressIndicator::get().step();
    if (!current() || m_eliminatedUsers == int(m_userTeams.size()))
    {
        m_over = true;
        return Advance::seasonOver;
    }
    if (reached == Advance::userMatch && !current()->hasBothTeams())
        moveOn(); // skips a friendly for which no opponent was chosen
    else if (reached)
    {
        lookUpFirstLeg(*current());
        static_cast<Fixture&>(info) = *current();
        info.valid = true;
        fillTableFields(info);
        m_today = info.date;
        announceMatchDay();
        return reached;
    }
    return {};
}

void Season::lookUpFirstLeg(Fixture& fixture) const
{
    fixture.firstLegHomeGoals = fixture.firstLegAwayGoals = 0;
    if (!fixture.isSecondLeg())
        return;
    for (const Fixture& first : m_fixtures)
        if (first.groupIndex == fixture.groupIndex && first.leg == 1 &&
            first.homeTeamId == fixture.awayTeamId && first.awayTeamId == fixture.homeTeamId)
        {
            fixture.firstLegHomeGoals = first.homeGoals;
            fixture.firstLegAwayGoals = first.awayGoals;
        }
}

// Enters the fixture's result into the tables and stages.
void Season::enterResult(Fixture& fixture)
{
    setWinner(fixture);
    m_today = fixture.date;
    SeasonGroup& group = m_groups[fixture.groupIndex];
    const std::size_t home = indexOfTeam(fixture.homeTeamId), away = indexOfTeam(fixture.awayTeamId);
    if (home < m_teamIds.size() && away < m_teamIds.size())
    {
        auto& records = isLeague(fixture.stageType) ? m_leagueRecords : m_cupRecords;
        recordGroupResult(group, fixture, records[home], records[away]);
        m_homeMatches[home] = (m_homeMatches[home] + 1) % 4;
    }
    recordKnockoutResult(group, fixture);
    decideTie(group, fixture);
    progressStages();
}

void Season::recordResult(Fixture& fixture, const FixtureInfo* fromMatch)
{
    lookUpFirstLeg(fixture);
    if (fromMatch)
        fixture.restore(fromMatch->stored());
    else
    {
        applySuspensionsTo(fixture);
        moraleMatchStart(fixture.homeTeamId, fixture.awayTeamId);
        simulateResult(fixture);
        recordSimulatedMatch(fixture);
    }
    resultMorale(fixture.homeTeamId, fixture.awayTeamId, fixture.homeGoals, fixture.awayGoals);
    if (!fromMatch)
        moraleMatchEnd(fixture.date);
    enterResult(fixture);
    Event::get().postResultNews(fixture);
    moveOn();
}

bool Season::playNext(int lastPosition, FixtureInfo& info)
{
    info = {};
    Fixture* const fixture = current();
    if (!fixture || fixture->schedulePosition > lastPosition)
        return false;
    runDatedUpdates();
    if (fixture->stageType == StageType::openMatches && !fixture->hasBothTeams())
    {
        moveOn();
        return true;
    }
    recordResult(*fixture, nullptr);
    static_cast<Fixture&>(info) = *fixture;
    info.valid = true;
    return true;
}

bool Season::simulateCurrent(FixtureInfo& info)
{
    info = {};
    Fixture* const fixture = current();
    if (!fixture || !fixture->isUserFixture())
        return false;
    if (!fixture->hasBothTeams())
    {
        moveOn();
        return true;
    }
    recordResult(*fixture, nullptr);
    static_cast<Fixture&>(info) = *fixture;
    info.valid = true;
    return true;
}

void Season::recordUserResult(const FixtureInfo& info)
{
    if (Fixture* const fixture = current(); fixture && fixture->isUserFixture())
        recordResult(*fixture, &info);
}

void Season::forfeitNext(int side)
{
    FixtureInfo info;
    (side ? info.homeGoals : info.awayGoals) = kForfeitGoals;
    recordUserResult(info);
}

void Season::playToEnd()
{
    while (current())
    {
        if (!current()->isUserFixture())
            step();
        else if (markedDayAfterPosition())
        {
            FixtureInfo info;
            simulateCurrent(info);
        }
        else
            return;
    }
}

void Season::placeTeam(int teamId, int position)
{
    if (position < 0 || position >= int(m_schedule.size()))
        return;
    Fixture& fixture = m_fixtures[m_schedule[position]];
    if (fixture.homeTeamId <= 0)
        fixture.homeTeamId = teamId;
    else if (fixture.awayTeamId <= 0)
        fixture.awayTeamId = teamId;
    else
        return;
    addTeamIds(std::array{teamId});
    addRecords();
    markUserFixture(fixture);
}

} // namespace TM
