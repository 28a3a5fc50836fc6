// Follows the course of the match for everybody who tells about it: who threatens, who struggles, who was
// best.
#pragma once

void MATCHTRACK_reset();
void MATCHTRACK_update();
