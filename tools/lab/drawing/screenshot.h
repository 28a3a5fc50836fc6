// What a display shows, as a PNG file.
#pragma once

#include "qvgl/display/display.h"

namespace Lab
{

// False, with a message, when it cannot be written. For pictures of 32 bits.
bool saveScreenshot(const QVGL::PCDisplay& display, const std::string& file);

} // namespace Lab
