// The match simulation from outside: entered, started, played period by period and step by step, left. The
// game and `lab match` go through the same calls.
#pragma once

#include "match/core/teams.h"

#include <string>

// What a match needs of the settings: the name of one that is missing or 0 and would divide, "" when all is
// well. A match is not entered then.
std::string BESIM_findMissingSetting();
// Returns false, with a message, if a team, a setting or the formations are missing.
bool BESIM_canEnter();

// Call at match entry, with the team sheets filled. Returns false, with a message, when the animation cannot
// be loaded: there is no match to end then.
bool BESIM_init();
void BESIM_startMatch(); // and when it is played again
void BESIM_startHalf();
// Tells whether a period has been closed and BESIM_startHalf() must start the next one.
bool BESIM_isNextPeriodDue();
void BESIM_endMatch();
void BESIM_resetPeriodState(); // before every kick-off: what was played is forgotten

void BE_startmatch(std::uint32_t seed); // a match that begins with this seed always goes the same way
void BE_stepsim();                      // one step: 1/60 s
// One step with the flow and the crowd, in the order of the game's own step, for callers without a shell.
void BE_step();

void BESIM_freeze(); // nobody does anything; the clock runs on
void BESIM_unfreeze();
bool BESIM_isTeamInPossession(int team);
Vector3 BESIM_getFocusPosition(); // where the presentation looks
