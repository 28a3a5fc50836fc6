// A team's results in the season, either in leagues or in cups.
#pragma once

#include <array>
#include <cstdint>

namespace TM
{

struct VenueRecord
{
    int played = 0, points = 0;
    int wins = 0, losses = 0, draws = 0;
    int goalsFor = 0, goalsAgainst = 0;
    int winRun = 0, lossRun = 0, bestWinRun = 0;
};

struct TeamSeasonRecord
{
    int teamId = 0;
    VenueRecord all, home, away;
    int cleanSheets = 0;

    // The team's and its opponents' goals in the first 64 matches. In the winner's entry kHistoryWon is set,
    // and kHistoryExtraGoal if an extra goal decided the match. After a shoot-out, the high byte holds the
    // shoot-out's goals.
    static constexpr std::uint16_t kHistoryWon = 0x8000, kHistoryExtraGoal = 0x4000;
    std::array<std::uint16_t, 64> ownGoalsHistory{}, opponentGoalsHistory{};
};

enum class Venue
{
    home,
    away
};
void recordSeasonWin(TeamSeasonRecord& winner, TeamSeasonRecord& loser, Venue ofWinner, int goals,
                     int opponentGoals);
void recordSeasonDraw(TeamSeasonRecord& home, TeamSeasonRecord& away, int goals);
// Updates the runs of consecutive wins and defeats.
void updateRuns(TeamSeasonRecord& winner, TeamSeasonRecord& loser, Venue ofWinner);
void endRuns(TeamSeasonRecord& home, TeamSeasonRecord& away); // to be called after a draw

} // namespace TM
