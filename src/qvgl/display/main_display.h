// The game's own display, as the settings in content/settings/display.ini ask for it.
//
//     const MainDisplay& main = DISPLAY_open("Vorn"); // at the start
//     …
//     main.display->PumpMessages();                   // in each frame
//     main.screen->SetClearColour(0xff204060);
//     main.screen->Begin();
//     main.screen->Clear(QVGL::kClearColour | QVGL::kClearDepth);
//     …
//     main.screen->End();
//     main.display->Flip();
#pragma once

#include "qvgl/display/display.h"

struct MainDisplay
{
    QVGL::PCDisplay* display;
    QVGL::ViewPort* screen; // all of it
};

// Ends the program with a message when the machine cannot draw. Closed by the shutdown list. The window is
// the shell's main window (platform/window.h).
const MainDisplay& DISPLAY_open(std::string_view title);
// After a change of the settings.
void DISPLAY_apply();
