// Where things stand on a movie's stage and how they are tinted. x runs to the right and y down, in pixels.
#pragma once

#include <algorithm>
#include <array>

struct KivPoint
{
    float x, y;
};

struct KivMatrix
{
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    KivPoint apply(KivPoint p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    bool operator==(const KivMatrix&) const = default;
};

// The inner one applies first.
inline KivMatrix KivMultiplyMatrices(const KivMatrix& outer, const KivMatrix& inner)
{
    const KivPoint origin = outer.apply({inner.tx, inner.ty});
    return {outer.a * inner.a + outer.c * inner.b,
            outer.b * inner.a + outer.d * inner.b,
            outer.a * inner.c + outer.c * inner.d,
            outer.b * inner.c + outer.d * inner.d,
            origin.x,
            origin.y};
}

// Each in the order alpha, red, green, blue; 1 is full scale.
struct KivColourTransform
{
    std::array<float, 4> multiply = {1, 1, 1, 1}, add = {};
};

// Empty until it is widened.
struct KivBounds
{
    float left = 1e9f, top = 1e9f, right = -1e9f, bottom = -1e9f;

    bool holds(KivPoint p) const { return p.x >= left && p.x <= right && p.y >= top && p.y <= bottom; }
    std::array<KivPoint, 4> corners() const
    {
        return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
    }
};

// Widens the box to hold a rectangle as the matrix places it.
inline void KivExtendBounds(const KivMatrix& matrix, KivBounds& box, const KivBounds& rectangle)
{
    for (const KivPoint corner : rectangle.corners())
    {
        const KivPoint p = matrix.apply(corner);
        box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x),
               std::max(box.bottom, p.y)};
    }
}
