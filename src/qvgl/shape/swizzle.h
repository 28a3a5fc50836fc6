// In a swizzled shape, each level is a row or column of square tiles whose pixels lie in Morton order (the
// bits of x and y interleaved). Such shapes can be converted, but not drawn.
#pragma once

#include "qvgl/shape/shape.h"

// Returns whether the shape can be swizzled: it needs 8, 16 or 32 bits per pixel and sides that are powers of
// two. Any other shape is stored in rows, whatever its flag says.
bool SHAPE_hasTiles(const SHAPE& shape);
std::size_t SHAPE_swizzleBitOffset(const ShapeLevel& level, int x, int y, int bits); // within the level

// Swizzles a linear shape into one of the same size and format. Returns false if the pixels stayed in rows.
bool SHAPE_swizzleInto(SHAPE& destination, const SHAPE& source);
// These return unpacked copies, or null as SHAPE_unpackBlock does. DXT and palettes are never swizzled.
OwnedShape SHAPE_swizzle(const SHAPE& shape);
OwnedShape SHAPE_unswizzle(const SHAPE& shape);

// Gives access to a shape's pixels in plain rows, through a temporary copy if it is packed or swizzled.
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
