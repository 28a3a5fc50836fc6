// What the screen shows, as a texture: behind the pause menu, and for the change from one scene to the next.
// It is asked for during a frame, and the renderer takes it when the frame begins or ends.
#pragma once

#include "qvgl/state/tar.h"

void SGR_requestScreenGrabAt(int width, int height);
QVGL::TAR* SGR_takeScreenGrab(); // null when nobody has asked
// At once: opaque, and squeezed to this size. Null unless both sides are powers of two, and while the device
// is lost. Clears the drawing target. The texture lives until the next grab or the release.
QVGL::TAR* SGR_grabScreen(int width, int height);
QVGL::TAR* SGR_getScreenGrab(); // the last one; null when there is none
void SGR_releaseScreenGrab();
