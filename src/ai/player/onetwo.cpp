/*
 * Defines an update with an empty body, so calling it changes nothing.
 */
#include "ai/player/onetwo.h"

void AI_oneTwoUpdate() {}
