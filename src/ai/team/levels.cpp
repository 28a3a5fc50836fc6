#include "ai/team/levels.h"

void DIFFICULTY_loadLevels() {}
