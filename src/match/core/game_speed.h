// The speed at which a match is played.
#pragma once

// Returns the frames that are played in a second of real time: GAME_SPEED, adjusted by OPTIONS/GAME_SPEED.
int MATCH_getAdjustedLevel();
