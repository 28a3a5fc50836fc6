/*
 * Adds a match to each team's season record, both to the overall part and to the part for the
 * venue. Results and runs are counted by separate functions, so that a drawn match can still count
 * as a win for the runs. A match therefore needs one call of each kind.
 */
#include "tm/season/team_record.h"

#include <algorithm>
#include <utility>

namespace TM
{

static VenueRecord& recordAt(TeamSeasonRecord& team, Venue venue)
{
    return venue == Venue::home ? team.home : team.away;
}

static Venue otherVenue(Venue venue)
{
    return venue == Venue::home ? Venue::away : Venue::home;
}

static void addMatch(TeamSeasonRecord& team, Venue venue, int goals, int opponentGoals,
                     int VenueRecord::*outcome, int points)
{
    for (VenueRecord* record : {&team.all, &recordAt(team, venue)})
    {
        record->played++;
        record->points += points;
        (record->*outcome)++;
        record->goalsFor += goals;
        record->goalsAgainst += opponentGoals;
    }
    // Outside the loop, so a match without a goal against counts once and not for each record.
    team.cleanSheets += opponentGoals == 0;
}

void recordSeasonWin(TeamSeasonRecord& winner, TeamSeasonRecord& loser, Venue ofWinner, int goals,
                     int opponentGoals)
{
    addMatch(winner, ofWinner, goals, opponentGoals, &VenueRecord::wins, 3);
    addMatch(loser, otherVenue(ofWinner), opponentGoals, goals, &VenueRecord::losses, 0);
}

void recordSeasonDraw(TeamSeasonRecord& home, TeamSeasonRecord& away, int goals)
{
    addMatch(home, Venue::home, goals, goals, &VenueRecord::draws, 1);
    addMatch(away, Venue::away, goals, goals, &VenueRecord::draws, 1);
}

static void endWinRun(VenueRecord& record)
{
    // The best run is only brought up to date when a run ends, so during a run of 5 it may still
    // say 3.
    record.bestWinRun = std::max(record.bestWinRun, record.winRun);
    record.winRun = 0;
}

void updateRuns(TeamSeasonRecord& winner, TeamSeasonRecord& loser, Venue ofWinner)
{
    for (VenueRecord* record : {&winner.all, &recordAt(winner, ofWinner)})
    {
        record->lossRun = 0;
        record->winRun++;
    }
    for (VenueRecord* record : {&loser.all, &recordAt(loser, otherVenue(ofWinner))})
    {
        endWinRun(*record);
        record->lossRun++;
    }
}

void endRuns(TeamSeasonRecord& home, TeamSeasonRecord& away)
{
    for (VenueRecord* record : {&home.all, &home.home, &away.all, &away.away})
    {
        endWinRun(*record);
        record->lossRun = 0;
    }
}

} // namespace TM
