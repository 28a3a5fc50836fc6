// How OpenGL is told of pixels in memory, format by format.
#pragma once

#include "platform/gpu_formats.h"

#include <cstddef>

struct GpuTexels
{
    GpuFormat format;
    int bytes; // of a pixel; of a block of 4 x 4 where it is packed
    bool packed;
    std::uint32_t inside, layout, type; // as OpenGL names them
    const char* channels;               // which of the stored ones are red, green, blue and alpha: "RGBA01"
};

// Null for formats that cannot be drawn.
const GpuTexels* GPU_texelsOf(GpuFormat format);
