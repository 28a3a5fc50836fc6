// Runs of pixels from one format into a neighbouring one: the steps that convert.cpp walks.
#pragma once

#include "qvgl/shape/palette.h"

class RowConverter
{
public:
    // The two are the same, or a step of the conversion. The palette is that of `shape`.
    RowConverter(ShapeCode from, ShapeCode to, const SHAPE& shape);

    void operator()(std::byte* to, const std::byte* from, std::size_t pixels) const
    {
        m_convert(to, from, pixels, m_palette);
    }

    using Function = void (*)(std::byte* to, const std::byte* from, std::size_t pixels, const ShapePalette&);

private:
    Function m_convert;
    ShapePalette m_palette = {}; // as pixels of the format that is made
};
