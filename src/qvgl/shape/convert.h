// A shape in another format. The caller's shape stays as it is; the result is new and has its attachments.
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
    all // a source that has none gets them
};

// Which of the twelve formats that can be converted a code is like; nothing for all others, and for DXT.
std::optional<std::size_t> SHAPE_converterClass(ShapeCode code);

// A code without a class, other than DXT, ends the program. Alpha alone comes out as p8, DXT5 as DXT3.
// Null for null, when there is no room, and from colours to the numbers of a palette.
OwnedShape SHAPE_converttype(const SHAPE* shape, ShapeCode target, ShapeSwizzle swizzle, ShapeMips mips);
inline OwnedShape SHAPE_convert(const SHAPE* shape, ShapeCode target)
{
    return SHAPE_converttype(shape, target, ShapeSwizzle::asSource, ShapeMips::asSource);
}
inline OwnedShape SHAPE_convertToBits(const SHAPE* shape, int type)
{
    return SHAPE_convert(shape, SHAPE_codeForType(type));
}

// Packed pixels are unpacked, or else DXT becomes 32 bits; any other shape is copied.
OwnedShape SHAPE_unpack(const SHAPE& shape);
// Kind 1 is DXT1, every other DXT3. Sides grow to multiples of 4. Below 100 the quality buys speed.
OwnedShape SHAPE_compressDXT(const SHAPE& shape, int kind, int quality);
