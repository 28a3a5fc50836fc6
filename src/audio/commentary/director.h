// Listens to the match's events and decides when the commentator speaks; docs/commentary.md explains how a
// remark is made. The director also sets phases and points of the match's tracker, so it runs in every match,
// even without sound.
#pragma once

#include <cstdint>

// Makes the match call the commentary (match/core/hooks.h), beginning with the next match.
void COMMENTARY_install();

// Calls the routine after this number of frames. If it returns false, it is called again after the same time.
// It may start and clear timers. Returns false if ten timers are running already. All timers end with the
// period.
using CommentaryTimer = bool (*)();
bool COMMENTARY_addTimer(CommentaryTimer routine, int frames);
void COMMENTARY_resetTimers();

// One additional timer, for lines about a kick whose flight must be awaited. The next kick replaces it.
void COMMENTARY_setFollowUp(CommentaryTimer routine, int frames);
void COMMENTARY_clearFollowUp();
