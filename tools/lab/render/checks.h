// The checks of `lab render --check`. Each registers itself from its own file:
//
//     static const Lab::RenderCheck kCheck("what must hold", [](std::string& figure) { … return passed; });
//
// A check runs on the real driver, off the screen. The renderer is up at 640 x 480 with the render methods
// linked; no frame is open and no scene is loaded. `figure` receives what was measured.
#pragma once

#include "forge/shape/picture.h"

#include <functional>

namespace Lab
{

struct RenderCheck
{
    using Run = std::function<bool(std::string& figure)>;
    RenderCheck(std::string_view name, Run run);

    std::string_view name;
    Run run;
};

// Prints a line for each check, and returns whether all have passed.
bool runRenderChecks();

// Calls `draw` inside a cleared frame and returns the picture, without the renderer's overlays.
Forge::Picture captureFrame(const std::function<void()>& draw);

// Compares red, green and blue of two pixels; returns 0 to 255.
int largestChannelDifference(std::uint32_t a, std::uint32_t b);

} // namespace Lab
