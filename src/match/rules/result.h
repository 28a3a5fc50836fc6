// Who has won: the scores that count, what the end of a period decides, and the record of the result.
#pragma once

#include "match/core/state.h"

// Returns the goals that decide the tie, by team: this match's, plus the first leg's in a tie over two legs,
// with away goals counted double where that rule breaks a draw.
std::array<int, 2> RULES_getTieScores();
bool RULES_isTieOverTwoLegs();
void RULES_setAwayGoalRule(bool on);

// Returns the team that wins by the competition's goal thresholds, or kNeitherTeam.
int RULES_thresholdWinner(std::array<int, 2> scores);
int RULES_getThresholdWinner();

// Tells whether the team has forfeited the match or has too few players left. A practice has no minimum.
bool RULES_isTeamOut(int team);

struct PeriodOutcome
{
    ResultKind kind;
    PlayState endState;
    int team; // the winner, or kNeitherTeam
};
// Returns what it would mean if the period ended now.
PeriodOutcome RULES_decidePeriodOutcome();
// Stores the outcome, and announces it unless another period follows.
void RULES_setMatchResult(PeriodOutcome outcome);

// Ends a match that a golden goal or a shoot-out has decided for this team, and starts the final whistle.
void RULES_decideMatchResult(int team);
