// Brings the renderer up at the program's start, in the display mode that the settings ask for.
#pragma once

// Applies the settings of content/settings/display.ini. Ends the program if the machine cannot show that
// mode.
void APP_setdisplaymode();
// From now on, applies them between two frames whenever they have changed.
void APP_followdisplaysettings();
const char* APP_windowTitle();
