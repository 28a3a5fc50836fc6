// Turns painted pictures into the shapes from which the scene builds its texture pages.
#pragma once

#include "forge/people/pages.h"
#include "forge/shape/shape.h"

namespace People
{

inline Forge::NamedShape wholePage(const char* code, const Forge::Picture& picture)
{
    const LayerDescription page = {SGRTEX_code(code), PageMode::inPlace, true, picture.width, picture.height};
    return {code, makeShape(picture, {.mips = true, .layer = page})};
}

// Without this, the folds of dark cloth would show the steps of 16-bit colour.
inline Forge::Picture dithered(Forge::Picture picture)
{
    constexpr std::uint32_t kOffsets[2][2] = {{0x000000, 0x040204}, {0x060306, 0x020102}};
    for (int index = 0; std::uint32_t & pixel : picture.pixels)
    {
        const std::uint32_t offset = kOffsets[index / picture.width % 2][index % picture.width % 2];
        for (const std::uint32_t channel : {0xFF0000, 0xFF00, 0xFF})
            pixel = (pixel & ~channel) | std::min((pixel & channel) + (offset & channel), channel);
        ++index;
    }
    return picture;
}

inline Forge::NamedShape layerOf(const char* name, const Area& area, const Forge::Picture& picture)
{
    const LayerDescription page = {SGRTEX_code(area.page.code), PageMode::compose, true, area.page.width,
                                   area.page.height};
    return {name, makeShape(dithered(picture),
                            {.format = ShapeCode::r5g6b5, .x = area.x, .y = area.y, .layer = page})};
}

} // namespace People
