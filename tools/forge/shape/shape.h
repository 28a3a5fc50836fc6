// Shapes and their files from pictures, for `forge shape` and for formats that paint their own.
#pragma once

#include "forge/shape/picture.h"
#include "qvgl/shape/shape.h"
#include "render/format/texture_layer.h"

#include <span>

namespace Forge
{

struct ShapeRecipe
{
    ShapeCode format = ShapeCode::a8r8g8b8;
    bool mips = false, packed = false;
    int x = 0, y = 0; // pixels, 0 to 2047: where a layer lies in its page
    // For scene textures. If the value is 0, a checksum of the content takes its place.
    std::optional<LayerDescription> layer;
    std::vector<SubImage> subImages;
};
// With the name attachment that a texture needs. Throws when the picture does not suit the format.
std::vector<std::byte> makeShape(const Picture& picture, const ShapeRecipe& recipe);

struct NamedShape
{
    std::string name; // up to four letters
    std::vector<std::byte> shape;
};
std::vector<std::byte> writeShapeFile(std::span<const NamedShape> shapes);

} // namespace Forge
