#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "tm/bridge/results.h"

namespace TM
{

int matchWinner()
{
    const auto& teams = match().statistics.teams;
    return teams[0].goals == teams[1].goals ? kDraw : teams[1].goals > teams[0].goals;
}

MatchTeamReport teamMatchReport(int side, int winner, const std::array<int, 2>& goals)
{
    const MatchStatistics& statistics = match().statistics;
    const TeamStatistics& team = statistics.teams[side];
    const TeamStatistics& other = statistics.teams[1 - side];
    const int scored = goals[side], conceded = goals[1 - side];
    MatchTeamReport report{.teamId = TEAMSHEET_get(side).teamId,
                           .opponentId = TEAMSHEET_get(1 - side).teamId,
                           .cleanSheet = conceded == 0,
                           .corners = team.corners,
                           .fouls = team.fouls,
                           .foulsWon = other.fouls,
                           .offsides = team.offsides,
                           .saves = team.saves,
                           .shots = team.shots,
                           .shotsOnTarget = team.shotsOnTarget,
                           .passAttempts = team.passesAttempted,
                           .successfulPasses = team.passesCompleted};
    (side ? report.away : report.home) = {.won = winner == side,
                                          .tied = winner == kDraw,
                                          .lost = winner == 1 - side,
                                          .goalsScored = scored,
                                          .goalsConceded = conceded};
    for (const BookingEntry& booking :
         std::span(statistics.bookings.entries).first(std::size_t(statistics.bookings.count)))
        if (booking.team == side)
            ++(booking.red ? report.redCards : report.yellowCards);
    return report;
}

int minutesPlayed(int side, int place)
{
    const MatchStatistics& statistics = match().statistics;
    const int id = TEAMSHEET_get(side).players[place].playerId;
    std::optional<int> on, off;
    for (const SubstitutionEntry& entry :
         std::span(statistics.substitutions.entries).first(std::size_t(statistics.substitutions.count)))
    {
        if (entry.inId == id)
            on = entry.seconds;
        if (entry.outId == id)
        {
            off = entry.seconds;
            break;
        }
    }
    for (const BookingEntry& entry :
         std::span(statistics.bookings.entries).first(std::size_t(statistics.bookings.count)))
        if (entry.red && entry.playerId == id)
        {
            off = entry.seconds;
            break;
        }
    const MatchTime clock = STATS_getMatchClock();
    const int end = off.value_or(clock.seconds + clock.added);
    const int minutes = (end - on.value_or(0)) / 60;
    // Without a minute, a player counts as absent, and the season would lose his goals and cards.
    if (on || off)
        return std::max(minutes, 1);
    return TEAMSHEET_getRoleCode(side, id) < kPositionsOnPitch ? minutes : 0;
}

} // namespace TM
