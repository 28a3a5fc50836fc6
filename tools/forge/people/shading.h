// The arithmetic with which people's textures are painted. Colours are sRGB in x, y and z, from 0 to 1.
#pragma once

#include "forge/model/mesh.h"
#include "forge/shape/picture.h"

namespace People
{

template<class Value>
constexpr Value mix(Value from, Value to, float share)
{
    return from + (to - from) * share;
}

// Both return 0 at `from` and 1 at `to`, which may be the lower of the two; the second eases in and out.
constexpr float ramp(float from, float to, float value)
{
    return std::clamp((value - from) / (to - from), 0.0f, 1.0f);
}
constexpr float ease(float from, float to, float value)
{
    const float share = ramp(from, to, value);
    return share * share * (3 - 2 * share);
}

// Returns 1 within `halfWidth` of 0 and 0 beyond, with an edge that is `softness` wide.
inline float band(float offset, float halfWidth, float softness)
{
    return ramp(halfWidth + softness / 2, halfWidth - softness / 2, std::abs(offset));
}

// A bell curve: 1 at 0, and about a third at `radius`.
inline float bell(float offset, float radius)
{
    const float squared = offset * offset / (radius * radius);
    return squared > 9 ? 0 : std::exp(-squared);
}

constexpr Vector3 scaled(Vector3 a, Vector3 b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

constexpr Vector3 rgb(float red, float green, float blue) // from 0 to 255
{
    return Vector3{red, green, blue} / 255;
}

// Value noise in space, from -1 to 1, whose features are about one unit apart.
float solidNoise(Vector3 point, std::uint32_t seed = 0);

// The point of a mesh that a texel is shown at.
struct SurfacePoint
{
    Vector3 position, normal;
    Forge::Uv uv;
};

// Lets a texture be painted by position: holds for each texel where it lies on a mesh whose texture
// coordinates run from 0 to 1. Texels that the mesh does not use repeat their neighbours.
struct SurfaceMap
{
    SurfaceMap(const Forge::Mesh& mesh, int columns, int rows);

    int width, height;
    std::vector<SurfacePoint> points; // rows from the top
};

struct Texel
{
    Vector3 colour;
    float alpha = 1;
};
std::uint32_t packTexel(Texel texel); // 0xAARRGGBB

Forge::Picture paintSurface(const SurfaceMap& map, const std::function<Texel(const SurfacePoint&)>& texelAt);
Forge::Picture paintSheet(int width, int height, const std::function<Texel(Forge::Uv)>& texelAt);

} // namespace People
