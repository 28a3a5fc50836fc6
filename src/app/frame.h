// What every frame of the program has in common, in menus and match alike.
#pragma once

#include "shell/clock.h"

// Fetches the input of the steps that follow one picture.
//
// The pointer finds a menu's buttons where the last picture has shown them. Linked machines, and a playback,
// only come to the same result if the menu's last step has been drawn before one in which the pointer moves
// or clicks. The input of such a step is therefore kept until the next picture; all other steps keep to the
// clock, however slow the pictures are.
class StepInput
{
public:
    // Returns false if there is no input yet, or if its step has to wait for the picture.
    bool fetch();
    void notePicture() { m_isDrawn = true; }

private:
    bool m_isDrawn = true; // no step has run since the last picture
    bool m_isKept = false;
};

void FRAME_begin();                       // messages from outside, periodic tasks, files that have arrived
void FRAME_show();                        // draws the picture and presents it
void FRAME_wait(const FrameClock& clock); // until the next step is due
// For a match, which is drawn between its steps: waits until the screen can show another picture. Without a
// screen it waits for the next step. `frameBegan` is in nanoseconds.
void FRAME_waitForScreen(const FrameClock& clock, std::uint64_t frameBegan);
