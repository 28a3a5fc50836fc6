// Copies the screen into a texture, for the background of the pause menu and for transitions. Callers request
// a grab at any time, and the renderer takes it when the next frame begins or ends.
#pragma once

#include "qvgl/state/tar.h"

void SGR_requestScreenGrabAt(int width, int height);
QVGL::TAR* SGR_takeScreenGrab(); // returns null if no grab was requested
// Grabs the screen at once, opaque and scaled to this size, and clears the render target. Returns null if a
// side is not a power of two or the device is lost. The texture lives until the next grab or the release.
QVGL::TAR* SGR_grabScreen(int width, int height);
QVGL::TAR* SGR_getScreenGrab(); // returns the last grab, or null
void SGR_releaseScreenGrab();
