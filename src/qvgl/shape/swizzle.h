// Swizzled shapes keep neighbours in the picture near each other in memory: a level is a row or column of
// square tiles, and within a tile the bits of x and y take turns. They can be converted, but not drawn.
#pragma once

#include "qvgl/shape/shape.h"

// Pixels of 8, 16 or 32 bits, and sides that are powers of two. All others stay in rows, whatever the flag
// says.
bool SHAPE_hasTiles(const SHAPE& shape);
std::size_t SHAPE_swizzleBitOffset(const ShapeLevel& level, int x, int y, int bits); // within the level

// From a shape in rows into one of the same size and format. False when the pixels stayed in rows.
bool SHAPE_swizzleInto(SHAPE& destination, const SHAPE& source);
// Copies, not packed; null as for SHAPE_unpackBlock. DXT and palettes are never swizzled.
OwnedShape SHAPE_swizzle(const SHAPE& shape);
OwnedShape SHAPE_unswizzle(const SHAPE& shape);

// A shape with its pixels in plain rows: the shape itself, or a copy for as long as this lives.
class LinearShape
{
public:
    explicit LinearShape(const SHAPE& shape)
        : m_copy(shape.packed || shape.swizzled ? SHAPE_unswizzle(shape) : nullptr),
          m_shape(shape.packed || shape.swizzled ? m_copy.get() : &shape)
    {
    }
    explicit operator bool() const { return m_shape != nullptr; } // false when no copy could be made
    const SHAPE& operator*() const { return *m_shape; }
    const SHAPE* operator->() const { return m_shape; }

private:
    OwnedShape m_copy;
    const SHAPE* m_shape;
};
