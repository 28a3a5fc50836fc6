#include "ai/team/levels.h"

void DIFFICULTY_loadLevels() {}

void CPUAI_resetState() {}

void CPUAI_loadTeamOptions(int) {}
