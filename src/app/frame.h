// What every frame of the program has in common, in menus and match alike.
#pragma once

#include "shell/clock.h"

void FRAME_begin();                       // messages from outside, periodic tasks, files that have arrived
void FRAME_show();                        // draws the picture and presents it
void FRAME_wait(const FrameClock& clock); // until the next step is due
