// What each player is doing: one task at a time, run once a frame.
#pragma once

#include "match/core/player.h"

void AITASK_set(MatchPlayer& player, Task task);
void AITASK_reset(MatchPlayer& player);    // to what he does when nothing else is asked of him
bool AITASK_isOutOfPlay(Task task);        // injured, or about to leave
void AITASK_runFrame(MatchPlayer& player); // his task's next frame
// What his task costs him beside the running.
bool AITASK_isBurst(const MatchPlayer& player);    // with the ball past somebody
bool AITASK_isStruggle(const MatchPlayer& player); // body against body
