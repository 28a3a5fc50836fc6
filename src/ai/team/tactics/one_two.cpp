#include "ai/team/tactics/one_two.h"

// Stand-in: waits for passing and receiving.
void AI_oneTwoUpdate() {}
