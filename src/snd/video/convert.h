// Turns decoded video frames into pixels that a texture can hold.
#pragma once

#include "snd/video/codec.h"

namespace AV
{

enum class PixelKind
{
    yuv,      // 16 bits: two pixels share their chroma, as Y, U, Y, V
    argb8888, // the bytes blue, green, red, 255
    argb1555,
    rgb565,
    wideArgb1555, // each pixel twice side by side
    wideRgb565,
    largeArgb1555, // twice as wide and high, with the mean of the neighbours in between
    largeRgb565,
    count
};

enum class ConvertResult
{
    ok = 0,
    unknownKind = 1,
    tooNarrow = 3 // the destination's rows are shorter than the frame's
};
// `pitch` is the number of bytes from one row of the destination to the next.
ConvertResult ConvertFrame(const FRAME& frame, void* destination, std::size_t pitch, PixelKind kind);

} // namespace AV
