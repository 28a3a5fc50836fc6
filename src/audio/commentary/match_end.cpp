#include "audio/commentary/match_end.h"

// These lines are still to be written.
void COMMENTARY_sayFullTimeVerdict() {}
void COMMENTARY_sayFinalWhistle() {}
void COMMENTARY_sayGoldenGoalVerdict() {}
void COMMENTARY_sayShootoutVerdict() {}
void COMMENTARY_sayAbandonedVerdict() {}
void COMMENTARY_sayHighlightsIntro() {}
