// Small shapes from their pixels, and back.
#pragma once

#include "qvgl/shape/attachments.h"
#include "system/memory.h"

using Pixels = std::vector<std::uint32_t>;

// One level, as the pixels are stored.
inline Pixels pixelsOf(const SHAPE& shape, int level = 0)
{
    const ShapeLevel at = SHAPE_getLevel(shape, level);
    Pixels pixels;
    for (int i = 0; i < at.width * at.height; ++i)
        pixels.push_back(SHAPE_getPixel(shape, i % at.width, i / at.width, level));
    return pixels;
}

// The top level; what is not given is 0.
inline OwnedShape shapeOf(const ShapePlan& plan, const Pixels& pixels = {})
{
    OwnedShape shape = SHAPE_create(plan);
    MEM_clear(SHAPE_getPixels(*shape), SHAPE_getPixelDataSize(*shape));
    for (std::size_t i = 0; i < pixels.size(); ++i)
        SHAPE_setPixel(*shape, int(i) % plan.width, int(i) / plan.width, 0, pixels[i]);
    return shape;
}

// In a format that may have no type.
inline OwnedShape shapeOf(ShapeCode code, int width, int height, const Pixels& pixels = {})
{
    SHAPE head = {.code = code, .width = std::int16_t(width), .height = std::int16_t(height)};
    OwnedShape shape = SHAPE_derive("Test::Shape", head, head);
    MEM_clear(SHAPE_getPixels(*shape), SHAPE_getPixelDataSize(*shape));
    for (std::size_t i = 0; i < pixels.size(); ++i)
        SHAPE_setPixel(*shape, int(i) % width, int(i) / width, 0, pixels[i]);
    return shape;
}

inline Pixels counting(std::size_t count)
{
    Pixels pixels;
    while (pixels.size() < count)
        pixels.push_back(std::uint32_t(pixels.size()));
    return pixels;
}
