// Gathers the layers of shape files into pages, and draws them. Only the texture sets (textures.cpp) use
// this.
#pragma once

#include "render/scene/textures.h"

namespace SGRTEX
{

struct Conversions
{
    bool decompressDxt = false, trueColourTo4444 = false;
};

struct PageLayer
{
    Texture::Layer identity;
    SHAPE* shape;                    // lies in `file`, or is `converted`
    std::shared_ptr<std::byte> file; // null if the file must not be kept
    OwnedShape converted;
};

struct Page
{
    LayerDescription description;  // the first layer's
    ShapeCode format;              // likewise
    std::vector<PageLayer> layers; // by descending code; just one unless the page is composed
};

// Returns the pages in the order in which their first layers stand in the files.
std::vector<Page> collectPages(std::span<const TextureFile> files, Conversions conversions);

// Returns a cleared shape that can be a texture, or null, with a message, if there can be none.
OwnedShape createBlankPage(ShapeCode format, TextureSize size, bool mips);
// Copies each layer to its position, later layers over earlier ones, and rebuilds the mip levels.
void drawLayers(SHAPE& target, const Page& page);

} // namespace SGRTEX
