/*
 * Keeps the table of a group and marks who goes through. A team's slot, its index in standings,
 * also indexes qualified and the head-to-head entries, and is what rankOrder lists from best to
 * worst. recordGroupResult adds a fixture to the table and to both season records but doesn't
 * rank, so rankGroup has to follow before rankOrder is read. recordKnockoutResult reads the points
 * in the table, so the result must be in it first. Ties over two legs are left to decideTie.
 */
#include "tm/control/control.h"
#include "tm/season/group.h"

#include <numeric>

namespace TM
{

// Slot 0 is a valid answer, so callers must test the optional itself and not its value.
std::optional<std::size_t> SeasonGroup::slotOf(int teamId) const
{
    const auto slot = std::ranges::find(standings, teamId, &Standing::teamId);
    if (slot == standings.end())
        return {};
    return std::size_t(slot - standings.begin());
}

// Returns the lot that the team has drawn in a group. It depends only on the competition's seeds, so that the
// table is the same each time it is built.
static std::uint32_t lotOf(const SeasonGroup& group, int teamId)
{
    const auto& seeds = CompetitionControl::get().definition().seeds;
    std::uint32_t lot = seeds[0] ^ seeds[6];
    for (const int part : {group.competitionIndex, group.groupNumber, teamId})
    {
        // The multiplier is odd and the shift can be undone, so no step maps two values to one.
        // Teams of a group differ only in the last part, so different ids never draw the same lot.
        lot = (lot ^ std::uint32_t(part)) * 0x9E3779B1;
        lot ^= lot >> 15;
    }
    return lot;
}

// Returns a positive number if the team in slot a is better by this criterion.
static int difference(const SeasonGroup& group, TieBreak rule, std::size_t a, std::size_t b)
{
    const Standing &one = group.standings[a], &other = group.standings[b];
    const HeadToHead &ones = group.against(a, b), &others = group.against(b, a);
    switch (rule)
    {
    case TieBreak::goals:
        return one.goalsFor - other.goalsFor;
    case TieBreak::awayGoals:
        return one.awayGoalsFor - other.awayGoalsFor;
    case TieBreak::goalDifference:
        return one.goalDifference() - other.goalDifference();
    case TieBreak::headToHeadPoints:
        return ones.points - others.points;
    // Between two teams, the goals that one scores are those that the other concedes, so both
    // criteria give the same order. After 3-1 and 0-1 the result is 3 - 2 = 1 either way.
    case TieBreak::headToHeadDifference:
    case TieBreak::headToHeadGoals:
        return ones.goals - others.goals;
    case TieBreak::headToHeadAwayGoals:
        return ones.awayGoals - others.awayGoals;
    case TieBreak::lots:
        return lotOf(group, one.teamId) >= lotOf(group, other.teamId) ? 1 : -1;
    }
    return 0;
}

// A negative result puts slot a ahead, as in a sort: 7 points against 4 give 4 - 7 = -3. The
// criteria count the other way round, hence the minus sign below.
int compareStandings(const SeasonGroup& group, std::size_t a, std::size_t b)
{
    if (const int points = group.standings[b].points - group.standings[a].points)
        return points;
    for (const TieBreak rule : group.tieBreaks)
        if (const int better = difference(group, rule, a, b))
            return -better;
    return 0;
}

// With criteria that compare only two teams with each other, A can be better than B, B than C and C than A.
// Repeatedly removing the lowest team gives a definite order even then.
void rankGroup(SeasonGroup& group)
{
    group.rankOrder.resize(group.teamCount());
    std::iota(group.rankOrder.begin(), group.rankOrder.end(), 0);
    for (std::size_t last = group.teamCount(); last-- > 1;)
    {
        // If A beats B, B beats C and C beats A, the scan moves from A to B and then to C, which
        // goes last. B is then below A, which gives A, B, C. Of level teams the earlier one stays
        // the candidate.
        std::size_t lowest = 0;
        for (std::size_t i = 1; i <= last; i++)
            if (compareStandings(group, std::size_t(group.rankOrder[i]),
                                 std::size_t(group.rankOrder[lowest])) > 0)
                lowest = i;
        std::swap(group.rankOrder[lowest], group.rankOrder[last]);
    }
}

static void addResult(Standing& line, HeadToHead& meeting, int goals, int opponentGoals)
{
    const int points = goals > opponentGoals ? 3 : goals == opponentGoals ? 1 : 0;
    line.played++;
    line.points += points;
    ++(goals > opponentGoals ? line.wins : goals == opponentGoals ? line.draws : line.losses);
    line.goalsFor += goals;
    line.goalsAgainst += opponentGoals;
    meeting.points += points;
    meeting.goals += goals;
}

// Must run before addToSeason, which raises the count of matches that serves as the index here. A
// 2-1 win by an extra goal is noted as 0xC002 and 0x0001, a 1-1 draw with a shoot-out of 4-3 as
// 0x0401 and 0x0301.
static void noteInHistory(const Fixture& result, TeamSeasonRecord& home, TeamSeasonRecord& away)
{
    const auto entry = [&](int goals, int opponentGoals, int shootout)
    {
        int value = goals;
        if (goals > opponentGoals)
            value |=
                TeamSeasonRecord::kHistoryWon | (result.extraGoal ? TeamSeasonRecord::kHistoryExtraGoal : 0);
        else if (goals == opponentGoals)
            value |= shootout << 8;
        return std::uint16_t(value);
    };
    const std::uint16_t homeEntry = entry(result.homeGoals, result.awayGoals, result.homeShootout),
                        awayEntry = entry(result.awayGoals, result.homeGoals, result.awayShootout);
    const auto note = [](TeamSeasonRecord& team, std::uint16_t own, std::uint16_t opponent)
    {
        if (const auto match = std::size_t(team.all.played); match < team.ownGoalsHistory.size())
        {
            team.ownGoalsHistory[match] = own;
            team.opponentGoalsHistory[match] = opponent;
        }
    };
    note(home, homeEntry, awayEntry);
    note(away, awayEntry, homeEntry);
}

// Goals alone make it a win or a draw, but a shoot-out decides the runs. After 1-1 and a shoot-out
// of 4-3 both teams get a draw, yet the home team's winning run goes on.
static void addToSeason(const Fixture& result, TeamSeasonRecord& home, TeamSeasonRecord& away)
{
    const int lead = result.homeGoals - result.awayGoals,
              shootoutLead = result.homeShootout - result.awayShootout;
    if (lead > 0)
        recordSeasonWin(home, away, Venue::home, result.homeGoals, result.awayGoals);
    else if (lead < 0)
        recordSeasonWin(away, home, Venue::away, result.awayGoals, result.homeGoals);
    else
        recordSeasonDraw(home, away, result.homeGoals);
    const int decided = lead ? lead : shootoutLead;
    if (decided > 0)
        updateRuns(home, away, Venue::home);
    else if (decided < 0)
        updateRuns(away, home, Venue::away);
    else
        endRuns(home, away);
}

void recordGroupResult(SeasonGroup& group, const Fixture& result, TeamSeasonRecord& home,
                       TeamSeasonRecord& away)
{
    // If either team isn't in the group, nothing is recorded, not even in the season records.
    const auto homeSlot = group.slotOf(result.homeTeamId), awaySlot = group.slotOf(result.awayTeamId);
    if (!homeSlot || !awaySlot)
        return;
    HeadToHead& awayMeeting = group.against(*awaySlot, *homeSlot);
    addResult(group.standings[*homeSlot], group.against(*homeSlot, *awaySlot), result.homeGoals,
              result.awayGoals);
    addResult(group.standings[*awaySlot], awayMeeting, result.awayGoals, result.homeGoals);
    group.standings[*awaySlot].awayGoalsFor += result.awayGoals;
    awayMeeting.awayGoals += result.awayGoals;
    noteInHistory(result, home, away);
    addToSeason(result, home, away);
}

void recordKnockoutResult(SeasonGroup& group, const Fixture& result)
{
    // The count goes up to the limit, also for results that the checks below turn away.
    if (group.matchesRecorded < group.matchLimit)
        group.matchesRecorded++;
    if (group.tieKind == TieKind::twoLegs || !isKnockout(group.stageType))
        return;
    const auto home = group.slotOf(result.homeTeamId), away = group.slotOf(result.awayTeamId);
    if (!home || !away)
        return;
    // These are the totals in the table. If they are level the shoot-out decides, and if that is
    // level too, nobody qualifies.
    int lead = group.standings[*home].points - group.standings[*away].points;
    if (!lead)
        lead = result.homeShootout - result.awayShootout;
    if (lead)
        group.qualified[lead > 0 ? *home : *away] = true;
}

void decideTie(SeasonGroup& group, const Fixture& fixture)
{
    if (!fixture.isSecondLeg() || fixture.winner == Winner::none)
        return;
    // The winner is stored as a side of the first leg, but the teams have exchanged sides since then.
    const bool awayNow = fixture.winner == Winner::home;
    if (const auto slot = group.slotOf(awayNow ? fixture.awayTeamId : fixture.homeTeamId))
        group.qualified[*slot] = true;
}

bool groupReady(const SeasonGroup& group)
{
    const auto filled = std::size_t(std::ranges::count_if(group.teamIds, [](int id) { return id > 0; }));
    // The sum must match exactly: in a group of four, three drawn teams and one seeded team. Once
    // fillDrawSlots has placed the seeds they would count twice while takesSeeds is set, so ask
    // before it.
    return filled + (group.takesSeeds ? group.seededTeams.size() : 0) == group.teamCount();
}

void fillDrawSlots(SeasonGroup& group)
{
    auto seed = group.seededTeams.begin();
    // Taken slots keep their teams. Surplus seeds are left out, and with too few seeds some slots
    // stay free.
    for (int& team : group.teamIds)
        if (team <= 0 && seed != group.seededTeams.end())
            team = *seed++;
}

} // namespace TM
