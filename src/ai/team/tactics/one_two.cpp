#include "ai/team/tactics/one_two.h"

void AI_oneTwoUpdate() {}
