// What a match's end means: who has won, who goes through, who takes the trophy.
#pragma once

void COMMENTARY_sayFullTimeVerdict(); // after the final whistle
void COMMENTARY_sayFinalWhistle();    // normal time is over, and the match goes on
void COMMENTARY_sayGoldenGoalVerdict();
void COMMENTARY_sayShootoutVerdict();
void COMMENTARY_sayAbandonedVerdict(); // a side has fewer than seven players
void COMMENTARY_sayHighlightsIntro();
