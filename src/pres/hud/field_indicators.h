// The marks that lie on the pitch itself: where a restart is aimed, and the offside line in replays. They are
// the scene's render module RMINDICATORONFIELD, which also draws the sketch pad.
#pragma once

// Sets the scene's ball.bEnableHUD and ball.transformHUD, for the spinning ball of the free-kick display.
// The screen effects call it once a frame.
void HUD_updateBallAimMarker();
