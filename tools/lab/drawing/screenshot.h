// What a display shows, as a PNG file.
#pragma once

#include "forge/shape/picture.h"
#include "qvgl/display/display.h"

namespace Lab
{

Forge::Picture takeScreenshot(const QVGL::PCDisplay& display); // of a display with 32 bits
// False, with a message, when it cannot be written. For pictures of 32 bits.
bool saveScreenshot(const QVGL::PCDisplay& display, const std::string& file);

} // namespace Lab
