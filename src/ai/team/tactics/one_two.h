// One-twos: a pass, a run past the opponent, and the ball back into it.
#pragma once

void AI_oneTwoUpdate();
