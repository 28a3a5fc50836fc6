// Lines that name the teams, so that people who only listen know who is playing, leading and winning.
#pragma once

void COMMENTARY_sayFixture(); // before the kick-off
// Names the leader and the score; after an equaliser, the team for which the goal counts.
void COMMENTARY_sayScoreAfterGoal(int scoringTeam);
// Tells who is ahead or that the teams are level. Follows the score.
void COMMENTARY_sayWhoLeadsAtHalfTime();
// Names the winner, and the score unless `toldScore` is set. After a draw, names both teams and the score.
// After a second leg, names whoever wins the tie.
void COMMENTARY_sayWinner(bool toldScore);
