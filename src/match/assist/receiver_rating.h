// How safe a pass is, for the pass assistance and for the computer's restarts.
#pragma once

#include "match/core/player.h"

// Rates a pass from 0 (an opponent is at the target first) to 1 (nobody comes near the target or the lane).
// The ball takes `arrivalFrames`; a lane that is clear by `angleNorm` turns counts as fully open.
float ASSIST_rateReceiver(Vector3 target, Vector3 origin, float arrivalFrames, const MatchPlayer& receiver,
                          float angleNorm);
