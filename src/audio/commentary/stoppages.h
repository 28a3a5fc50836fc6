// Lines for restarts, penalties, players who leave, added time and the score in quiet spells.
#pragma once

#include "match/core/player.h"

// After the ball has gone out over a goal line (director.cpp lists the events).
bool COMMENTARY_sayRestart();
void COMMENTARY_sayRestartKind1();  // a throw-in
bool COMMENTARY_sayCornerAwarded(); // a timer
void COMMENTARY_sayPenaltyTaken(PlayerRef kicker);

void COMMENTARY_notePlayerLeaving(const MatchPlayer& player);
bool COMMENTARY_reportLeaving(); // a timer

void COMMENTARY_sayAddedTime();
void COMMENTARY_sayAfterGoalReplay();
void COMMENTARY_scheduleScoreSummary(); // after a goal

// Once a step, in this order.
void COMMENTARY_checkScoreSummary();
void COMMENTARY_checkPeriodClosing();
void COMMENTARY_checkScoreReminder();
