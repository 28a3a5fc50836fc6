// Converts shapes between pixel formats. Each function returns a new shape with the source's attachments.
#pragma once

#include "qvgl/shape/shape.h"

#include <optional>

enum class ShapeSwizzle
{
    asSource = -1,
    never,
    always
};
enum class ShapeMips
{
    asSource = -1,
    none,
    all // generated if the source has none
};

// Returns which of the converter's twelve pixel formats the code belongs to; nothing for DXT and unknown
// codes.
std::optional<std::size_t> SHAPE_converterClass(ShapeCode code);

// Returns null for a null shape, if memory runs out, or if colours would have to become palette indices. The
// target a8 gives p8, and DXT5 gives DXT3. A code that is neither convertible nor DXT is a fatal error.
OwnedShape SHAPE_converttype(const SHAPE* shape, ShapeCode target, ShapeSwizzle swizzle, ShapeMips mips);
inline OwnedShape SHAPE_convert(const SHAPE* shape, ShapeCode target)
{
    return SHAPE_converttype(shape, target, ShapeSwizzle::asSource, ShapeMips::asSource);
}
inline OwnedShape SHAPE_convertToBits(const SHAPE* shape, int type)
{
    return SHAPE_convert(shape, SHAPE_codeForType(type));
}

// Decompresses packed pixels, or else decodes DXT to 32 bits. Any other shape is copied.
OwnedShape SHAPE_unpack(const SHAPE& shape);
// Kind 1 gives DXT1, any other DXT3. Sides are rounded up to multiples of 4. A quality below 100 is faster.
OwnedShape SHAPE_compressDXT(const SHAPE& shape, int kind, int quality);
