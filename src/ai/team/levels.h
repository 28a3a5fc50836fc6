// How good the computer's sides are, by the level of difficulty, and how each of them plays.
#pragma once

void DIFFICULTY_loadLevels();         // at match entry
void CPUAI_resetState();              // at match start, then
void CPUAI_loadTeamOptions(int team); // for each side
