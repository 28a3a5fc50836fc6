// Random numbers for particle effects, read in turn from two tables of 1,000. The match never draws from
// them.
#pragma once

// Fills the tables anew, seeded by the timer.
void RM_fillRandomTables();
float RM_nextUnitRandom();   // 0 to 1
float RM_nextSignedRandom(); // -1 to 1
