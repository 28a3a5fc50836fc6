// Brings back what was saved last when the program starts: profiles, squads, and the last player's options.
#pragma once

struct AutoloadResult
{
    bool done = false;
    int refusedFiles = 0; // damaged ones; they stay on the disk
};
const AutoloadResult& SAVE_getAutoloadResult();

// Makes the profile "P 1" if there is none.
void SAVE_autoload();
