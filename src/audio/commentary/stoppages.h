// Speaks about restarts, penalties, substitutions, added time, and the score while little happens.
#pragma once

#include "match/core/player.h"

// Called after the ball has gone out over a goal line (director.cpp lists the events).
bool COMMENTARY_sayRestart();
void COMMENTARY_sayRestartKind1();  // for a throw-in
bool COMMENTARY_sayCornerAwarded(); // called by a timer
void COMMENTARY_sayPenaltyTaken(PlayerRef kicker);

void COMMENTARY_notePlayerLeaving(const MatchPlayer& player);
bool COMMENTARY_reportLeaving(); // called by a timer

void COMMENTARY_sayAddedTime();
void COMMENTARY_sayAfterGoalReplay();
void COMMENTARY_scheduleScoreSummary(); // called after a goal

// Called in each step, in this order.
void COMMENTARY_checkScoreSummary();
void COMMENTARY_checkPeriodClosing();
void COMMENTARY_checkScoreReminder();
