/*
 * The partition functions here have empty bodies, so calling them changes nothing.
 */
#include "ai/team/partition.h"

void AISPACE_create() {}

void AISPACE_free() {}

void AISPACE_startMatch() {}

void AISPACE_updatePartitions() {}

void AISPACE_requestRebuild() {}
