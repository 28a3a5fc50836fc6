// What every frame of the program has in common, in menus and match alike.
#pragma once

#include "shell/clock.h"

void FRAME_begin();                       // messages from outside, periodic tasks, files that have arrived
void FRAME_show();                        // draws the picture and presents it
void FRAME_wait(const FrameClock& clock); // until the next step is due
// For a match, which is drawn between its steps: waits until the screen can show another picture. Without a
// screen it waits for the next step. `frameBegan` is in nanoseconds.
void FRAME_waitForScreen(const FrameClock& clock, std::uint64_t frameBegan);
