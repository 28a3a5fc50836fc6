// The arithmetic with which people's textures are painted. Colours are sRGB in x, y and z, from 0 to 1.
#pragma once

#include "forge/blend.h"
#include "forge/model/mesh.h"
#include "forge/shape/picture.h"

namespace People
{

using Forge::ease, Forge::mix, Forge::ramp, Forge::scaled;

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
