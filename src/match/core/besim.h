// The match simulation from outside: entered, started, played period by period and step by step, left. The
// game and `lab match` go through the same calls.
#pragma once

#include "match/core/teams.h"

#include <string>

// What a match needs of the settings: names of those that are missing or 0 and would divide, "" when all is
// well. A match is not entered then.
std::string BESIM_findMissingSetting();

void BESIM_init(const ActorMaker& makeActor); // at match entry; the team sheets are filled
void BESIM_startMatch();                      // and when it is played again
void BESIM_startHalf();
void BESIM_endMatch();

// One step of the match: 1/60 s.
void BE_startmatch(std::uint32_t seed);
void BE_stepsim();

void BESIM_freeze(); // players stand still, the clock waits
void BESIM_unfreeze();
bool BESIM_isTeamInPossession(int team);
