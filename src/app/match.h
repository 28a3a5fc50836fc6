// A match from its entry to its end, with nothing of football in it: that joins the moments of
// shell/moments.h.
#pragma once

void BE_enter();
void BE_run(); // until BE_exitReason says that the match is left
void BE_leave();
