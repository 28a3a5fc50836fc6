// The substitutions that the computer makes for tactical reasons, while the setting DO_CPU_SUB is on. They
// are carried out at the next stoppage.
#pragma once

#include "match/core/team.h"

// Every 20 seconds late in the match, considers replacing a midfielder. Called in every step.
void TEAMMGR_considerRoutineChange(const MatchTeam& team);
// Brings on a forward for an all-out attack, or a defender to hold a lead. Call it when the mentality
// changed.
void TEAMMGR_substituteForMentality(const MatchTeam& team);
