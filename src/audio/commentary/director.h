// Listens to the match and decides when the commentator speaks. docs/commentary.md shows the way of a call.
// The director also sets phases and points of the match's tracker, so it runs in every match, whether or not
// anything can be heard.
#pragma once

#include <cstdint>

// Has the match call the commentary (match/core/hooks.h) from its next entry on.
void COMMENTARY_install();

// Runs the routine once, so many frames from now. A routine that returns false runs again after the same
// time. It may start and clear timers. Returns false if ten timers are running. All end with the period.
using CommentaryTimer = bool (*)();
bool COMMENTARY_addTimer(CommentaryTimer routine, int frames);
void COMMENTARY_resetTimers();

// One further timer, for the kick in flight. The next kick replaces it.
void COMMENTARY_setFollowUp(CommentaryTimer routine, int frames);
void COMMENTARY_clearFollowUp();
