#include "audio/commentary/stoppages.h"

// These lines are still to be written.
bool COMMENTARY_sayRestart()
{
    return true;
}
void COMMENTARY_sayRestartKind1() {}
bool COMMENTARY_sayCornerAwarded()
{
    return true;
}
void COMMENTARY_sayPenaltyTaken(PlayerRef) {}
void COMMENTARY_notePlayerLeaving(const MatchPlayer&) {}
bool COMMENTARY_reportLeaving()
{
    return true;
}
void COMMENTARY_sayAddedTime() {}
void COMMENTARY_sayAfterGoalReplay() {}
void COMMENTARY_scheduleScoreSummary() {}
void COMMENTARY_checkScoreSummary() {}
void COMMENTARY_checkPeriodClosing() {}
void COMMENTARY_checkScoreReminder() {}
