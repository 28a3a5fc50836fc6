// Whose part of the pitch is where.
#pragma once

void AISPACE_create();
void AISPACE_free();
void AISPACE_updatePartitions(); // one of them in every step
void AISPACE_requestRebuild();   // of all, when they are needed next
