// Music in the menus and around matches. It shares a stream with the away fans' chants.
#pragma once

#include "audio/stream.h"

AudioStream& MUSIC_sharedStream();
bool MUSIC_ownsSharedStream();

void MUSIC_init();
void MUSIC_shutdown();
void MUSIC_update(); // once a step, in matches and menus
void MUSIC_setLevel(int percent);
void MUSIC_fadeOut(int milliseconds);
void MUSIC_suspend(); // while the window has lost the focus
