// Whose part of the pitch is where.
#pragma once

void AISPACE_create();
void AISPACE_free();
void AISPACE_startMatch();       // and again when it is played once more
void AISPACE_updatePartitions(); // one of them in every step
void AISPACE_requestRebuild();   // of all, when they are needed next
