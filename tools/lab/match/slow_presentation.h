// A presentation that shows nothing but takes its time, to prove that the flow does not depend on empty
// hooks. Loading and playing a cut-scene, a close-up and each replay take 1 to 200 frames.
#pragma once

#include <cstdint>

namespace Lab
{

// Fills MATCH_hooks, which stay filled until the next call or until they are reset.
void installSlowPresentation(std::uint32_t seed);
// Now and then presses the button that skips what is shown, or else pauses the match. Called once a step.
void pressSkipAtRandom();
// Tells whether a cut-scene or a replay is loading or playing.
bool isPresentationBusy();

} // namespace Lab
