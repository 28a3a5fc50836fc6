// Fouls, cards, and challenges after which play goes on.
#pragma once

void COMMENTARY_sayFoulCall();
void COMMENTARY_sayCardAfterFoul(); // called when play restarts
void COMMENTARY_sayCardLine();
void COMMENTARY_sayRedCardLine();
bool COMMENTARY_sayAdvantage(); // called by a timer
