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

inline Forge::NamedShape layerOf(const char* name, const Area& area, const Forge::Picture& picture)
{
    const LayerDescription page = {SGRTEX_code(area.page.code), PageMode::compose, true, area.page.width,
                                   area.page.height};
    return {name, makeShape(picture, {.format = ShapeCode::r5g6b5, .x = area.x, .y = area.y, .layer = page})};
}

} // namespace People
