// Lines that name the sides, so that a listener who sees nothing knows who plays, leads and wins.
#pragma once

void COMMENTARY_sayFixture(); // before the kick-off
// The leader and the score. After an equaliser the side that the goal counts for is named.
void COMMENTARY_sayScoreAfterGoal(int scoringTeam);
// Who leads, or that the sides are level, in words that follow the score.
void COMMENTARY_sayWhoLeadsAtHalfTime();
// The winner, with the score unless the line before has told it. After a draw, both sides with the score.
void COMMENTARY_sayWinner(bool toldScore);
