#include "lab/drawing/screenshot.h"

#include <png.h>

bool Lab::saveScreenshot(const QVGL::PCDisplay& display, const std::string& file)
{
    const std::vector<std::byte> drawn = display.CaptureImage();
    std::vector<std::byte> pixels; // blue, green, red
    pixels.reserve(drawn.size() / 4 * 3);
    for (std::size_t i = 0; i + 4 <= drawn.size(); i += 4)
        pixels.insert(pixels.end(), &drawn[i], &drawn[i + 3]);

    const auto [width, height] = display.GetResolution();
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(width);
    image.height = png_uint_32(height);
    image.format = PNG_FORMAT_BGR;
    if (!pixels.empty() && png_image_write_to_file(&image, file.c_str(), 0, pixels.data(), 0, nullptr))
        return true;
    std::fprintf(stderr, "%s: cannot be written\n", file.c_str());
    return false;
}
