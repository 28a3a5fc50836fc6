// The public interface of the match simulation: entering a match, starting it and its periods, stepping it
// and leaving it. The game and `lab match` use the same calls.
#pragma once

#include "match/core/teams.h"

#include <string>

// Returns the name of a divisor setting that is missing or 0, or "" if there is none. A match is not entered
// while one is missing.
std::string BESIM_findMissingSetting();
// Returns false, with a message, if a team, a setting or the formations are missing.
bool BESIM_canEnter();

// Call at match entry, with the team sheets filled. Returns false, with a message, if the animation cannot be
// loaded; BESIM_endMatch() must not be called then.
bool BESIM_init();
// Resets score, statistics and line-ups. Called at the start of a match and again when it is restarted.
void BESIM_startMatch();
void BESIM_startHalf();
// Tells whether a period has been closed and BESIM_startHalf() must start the next one.
bool BESIM_isNextPeriodDue();
void BESIM_endMatch();
// Clears what is left of the last spell of play. Called before every kick-off.
void BESIM_resetPeriodState();

// Seeds the random generators and starts the match. The same seed and input always give the same match.
void BE_startmatch(std::uint32_t seed);
// Advances the simulation by one step of 1/60 s.
void BE_stepsim();
// Runs the flow, the crowd's excitement and BE_stepsim() in the game's order, for callers without a shell.
void BE_step();

// Suspends the players' actions while the clock runs on.
void BESIM_freeze();
void BESIM_unfreeze();
bool BESIM_isTeamInPossession(int team);
// Returns the point that the cameras should follow.
Vector3 BESIM_getFocusPosition();
