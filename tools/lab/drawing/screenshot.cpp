/*
 * Copies what a display shows into a picture with opaque pixels, and saves it by way of that copy.
 */
#include "lab/drawing/screenshot.h"

Forge::Picture Lab::takeScreenshot(const QVGL::PCDisplay& display)
{
    const std::vector<std::byte> drawn = display.CaptureImage();
    const auto [width, height] = display.GetResolution();
    Forge::Picture picture = {int(width), int(height), std::vector<std::uint32_t>(drawn.size() / 4)};
    // The pixels were counted as a quarter of the bytes, so the copy fits only at four bytes a
    // pixel.
    std::ranges::copy(drawn, std::as_writable_bytes(std::span(picture.pixels)).begin());
    for (std::uint32_t& pixel : picture.pixels)
        pixel |= 0xFF000000; // the screen's alpha channel is not part of what is seen
    return picture;
}

bool Lab::saveScreenshot(const QVGL::PCDisplay& display, const std::string& file)
{
    return Forge::writePicture(takeScreenshot(display), file);
}
