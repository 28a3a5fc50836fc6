// The picture sizes that the options offer.
#pragma once

#include <vector>

struct OfferedDisplayMode
{
    bool available; // it fits on the screen
    int width, height, colourBits;
};

// Returns five classic sizes at 16 and then at 32 bits, then 1280 x 720 and, unless it is among them, the
// screen's own size.
std::vector<OfferedDisplayMode> APP_displayModes();
