// Pictures as people draw them: PNG files.
#pragma once

#include <png.h>

#include <cstdint>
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

} // namespace Forge
