// Speaks about the result of a match: who has won, who qualifies, who gets the trophy.
#pragma once

void COMMENTARY_sayFullTimeVerdict(); // called after the final whistle
void COMMENTARY_sayFinalWhistle();    // called when normal time is over but the match may go on
void COMMENTARY_sayGoldenGoalVerdict();
void COMMENTARY_sayShootoutVerdict();
void COMMENTARY_sayAbandonedVerdict(); // called when a side has fewer than seven players
void COMMENTARY_sayHighlightsIntro();
