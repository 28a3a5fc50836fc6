// The menus between two matches. What happens in them joins the moments of shell/moments.h.
#pragma once

void FE_enter();
bool FE_run(); // true when the player leaves the program, false when a match is to begin
void FE_leave();
