// The replay viewer: plays, stops and winds the recording of the last seconds, under a camera that can be
// moved. The match stands still meanwhile. The movie "pause/b12" is its panel; pads and keys work without it,
// too.
#pragma once

namespace FEREPLAY
{

// Opens the viewer if there is something to see. Called by the match's flow.
void enterViewer();
// Call once a step. Does nothing while the viewer is closed.
void updatePanel();
void exitViewer();
bool isActive();

} // namespace FEREPLAY
