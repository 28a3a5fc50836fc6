// Pictures as people draw them: PNG files.
#pragma once

#include <png.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>
#include <vector>

namespace Forge
{

struct Picture
{
    int width, height;
    std::vector<std::uint32_t> pixels; // 0xAARRGGBB, rows from the top
};

// Copies the picture into another one. What reaches beyond that one's right or lower edge is left out.
inline void pastePicture(Picture& sheet, const Picture& picture, int left, int top)
{
    const int width = std::min(picture.width, sheet.width - left),
              height = std::min(picture.height, sheet.height - top);
    for (int y = 0; y < height && width > 0; ++y)
        std::copy_n(picture.pixels.begin() + y * picture.width, width,
                    sheet.pixels.begin() + (top + y) * sheet.width + left);
}

inline std::optional<Picture> readPicture(const std::string& file)
{
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&image, file.c_str()))
        return std::nullopt;
    image.format = PNG_FORMAT_BGRA;
    Picture picture = {int(image.width), int(image.height), {}};
    picture.pixels.resize(std::size_t(image.width) * image.height);
    if (!png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr))
        return std::nullopt;
    return picture;
}

// Returns false, with a message, if the PNG file cannot be written.
inline bool writePicture(const Picture& picture, const std::string& file)
{
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(picture.width);
    image.height = png_uint_32(picture.height);
    image.format = PNG_FORMAT_BGRA;
    if (!picture.pixels.empty() &&
        png_image_write_to_file(&image, file.c_str(), 0, picture.pixels.data(), 0, nullptr))
        return true;
    std::fprintf(stderr, "%s: cannot be written\n", file.c_str());
    return false;
}

} // namespace Forge
