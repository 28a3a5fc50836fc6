// The figures of a finished match for each player and team, whether it was played or simulated. They are
// added to the database's statistics and to the users' profiles.
#pragma once

namespace TM
{

struct MatchPlayerReport
{
    int playerId = 0;
    int minutes = 0; // if 0, he didn't play, and nothing is recorded for him
    bool substituted = false;
    int goals = 0, assists = 0;
    int shots = 0, shotsOnTarget = 0;
    int passAttempts = 0, successfulPasses = 0;
    int attemptedTackles = 0, successfulTackles = 0;
    bool yellowCard = false, redCard = false;
    int injuryType = 0, injuryDaysOut = 0; // from this match; 0 if he wasn't injured

    // The player's values after the match:
    int fatigue = 0;     // 0..100
    int morale = 0;      // 0..100
    int matchRating = 0; // 0 to 10, his average over all matches

    bool manOfTheMatch = false;
    // For goalkeepers only:
    int goalsConceded = 0, saves = 0;
    bool cleanSheet = false;
};

// A team's wins, draws, losses and goals, either at home or away.
struct VenueReport
{
    int won = 0, tied = 0, lost = 0;
    int goalsScored = 0, goalsConceded = 0;
};

struct MatchTeamReport
{
    int teamId = 0, opponentId = 0;
    VenueReport home, away; // only one of them is filled: that of the match
    bool cleanSheet = false;
    int corners = 0, fouls = 0, foulsWon = 0, offsides = 0;
    int possession = 0; // in per cent, the average over all matches
    int yellowCards = 0, redCards = 0;
    int saves = 0, shots = 0, shotsOnTarget = 0;
    int passAttempts = 0, successfulPasses = 0;
};

} // namespace TM
