// How good the computer's sides are, by the level of difficulty.
#pragma once

void DIFFICULTY_loadLevels();
