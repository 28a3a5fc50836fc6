// The manager of each side. For the computer he changes the plan (plan.h) and the formation with the score
// and the time, and makes substitutions. A human side follows its team sheet and its tactics menu.
#pragma once

#include "ai/team/manager/plan.h"

// Makes the team's first plan from its team sheet, at match start.
void TEAMMGR_initTeam(int team);
// Runs both managers, once a step.
void TEAM_updateManagement();

void TEAMMGR_update(int team);         // decides a computer side's mentality and substitutions
void TEAMMGR_updateStrength(int team); // sets a computer side's weight for the difficulty values
// These draw a computer side's defence setting, play style and attack setting anew.
void TEAMMGR_rollMentalityB(int team);
void TEAMMGR_rollFormationStyle(int team);
void TEAMMGR_rollMentalityA(int team);

// Gives the team the formation for this style and mentality. If there is none, nothing changes.
void TEAMMGR_applyFormation(PlayStyle style, Mentality mentality, int team);
void TEAMMGR_reapplyFormation(int team); // for its present plan
void TEAMMGR_playOwnFormation(int team); // the one that the team sheet names

// Returns the team's lead. In a tie over two legs the first leg counts, and away goals are worth one goal.
int TEAMMGR_goalDifference(int team);
float TEAMMGR_strengthRatio(int team); // to the opponents
// Returns the share of the normal time that has been played; it exceeds 1 in extra time.
float TEAMMGR_matchFraction();

// Translate between a plan and the numbers of the team sheet's settings.
PlayStyle TEAMMGR_sheetStyle(int team);
Mentality TEAMMGR_sheetMentality(int team);
DefenceSetting TEAMMGR_sheetDefence(int team);
void TEAMMGR_writePlanToSheet(int team);
