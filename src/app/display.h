// Brings the renderer up at the program's start, in the display mode that the settings ask for.
#pragma once

// Applies the settings of content/settings/display.ini. Ends the program if the machine cannot show that
// mode.
void APP_setdisplaymode();
const char* APP_windowTitle();
