// What a finished match says of each player and each team, whether it was played or simulated. The database's
// statistics and the users' profiles add it up.
#pragma once

namespace TM
{

struct MatchPlayerReport
{
    int playerId = 0;
    int minutes = 0; // 0: he took no part, and nothing is recorded for him
    bool substituted = false;
    int goals = 0, assists = 0;
    int shots = 0, shotsOnTarget = 0;
    int passAttempts = 0, successfulPasses = 0;
    int attemptedTackles = 0, successfulTackles = 0;
    bool yellowCard = false, redCard = false;
    int injuryType = 0, injuryDaysOut = 0; // suffered in this match; 0 none

    // As they are after the match.
    int fatigue = 0;     // 0..100
    int morale = 0;      // 0..100
    int matchRating = 0; // 0..10, his average over all matches

    bool manOfTheMatch = false;
    // Of a goalkeeper.
    int goalsConceded = 0, saves = 0;
    bool cleanSheet = false;
};

// The matches that a team has won, drawn and lost at one kind of venue, with the goals.
struct VenueReport
{
    int won = 0, tied = 0, lost = 0;
    int goalsScored = 0, goalsConceded = 0;
};

struct MatchTeamReport
{
    int teamId = 0, opponentId = 0;
    VenueReport home, away; // only the one where the team played is filled
    bool cleanSheet = false;
    int corners = 0, fouls = 0, foulsWon = 0, offsides = 0;
    int possession = 0; // per cent, the average over all matches
    int yellowCards = 0, redCards = 0;
    int saves = 0, shots = 0, shotsOnTarget = 0;
    int passAttempts = 0, successfulPasses = 0;
};

} // namespace TM
