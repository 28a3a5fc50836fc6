// The member NAME.mesh of a movie's archive: the triangles of its shapes. `forge movie` writes it and the
// menus' host draws from it. Each shape is a KivMeshHead, its vertices, then three 32-bit indices a triangle.
#pragma once

#include "kiv/image/geometry.h"

#include <cstdint>

struct KivMeshHead
{
    std::int32_t character; // of the shape
    std::int32_t bitmap;    // the character of its texture; 0 for none
    KivBounds bounds;
    std::uint32_t vertexCount, indexCount;
};
static_assert(sizeof(KivMeshHead) == 32);

struct KivMeshVertex
{
    KivPoint position;
    // Added after scaling, in pixels of the picture, so that a soft edge is one pixel wide at any size.
    KivPoint fringe;
    std::uint32_t colour; // 0xAARRGGBB
};
static_assert(sizeof(KivMeshVertex) == 20);
