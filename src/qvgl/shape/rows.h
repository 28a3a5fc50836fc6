// Converts runs of pixels between two formats in one step. convert.cpp chains such steps.
#pragma once

#include "qvgl/shape/palette.h"

class RowConverter
{
public:
    // The formats must be equal or one conversion step apart. `shape` supplies the palette.
    RowConverter(ShapeCode from, ShapeCode to, const SHAPE& shape);

    void operator()(std::byte* to, const std::byte* from, std::size_t pixels) const
    {
        m_convert(to, from, pixels, m_palette);
    }

    using Function = void (*)(std::byte* to, const std::byte* from, std::size_t pixels, const ShapePalette&);

private:
    Function m_convert;
    ShapePalette m_palette = {}; // in the destination format
};
