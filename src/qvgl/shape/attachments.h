// What follows a shape's pixels, each leading to the next: a palette, a name with room for the shape's
// texture, a block of information, a tag, a table of parts. Finding them, and copying them into new shapes.
#pragma once

#include "qvgl/shape/shape.h"

#include <span>
#include <string_view>

const SHAPE* SHAPE_getNext(const SHAPE& attachment); // null behind the last
// With the header. 0 for an unknown kind.
std::size_t SHAPE_getAttachmentSize(const SHAPE& attachment);

// The first of its kind, from this attachment on. Null or empty when there is none.
const SHAPE* SHAPE_findPalette(const SHAPE& shape);
inline SHAPE* SHAPE_findPalette(SHAPE& shape)
{
    return const_cast<SHAPE*>(SHAPE_findPalette(std::as_const(shape)));
}
std::span<std::byte> SHAPE_findNameText(SHAPE& shape);
std::string_view SHAPE_findTagText(const SHAPE& shape);
std::span<const std::byte> SHAPE_findInfo(const SHAPE& shape);
std::span<const std::byte> SHAPE_findSubShapeTable(const SHAPE& shape); // units of 8 bytes

// In a copy every attachment begins at a multiple of 16 bytes, and the name knows of no texture.
std::size_t SHAPE_getChainSize(const SHAPE& first);
SHAPE& SHAPE_copyChain(void* destination, const SHAPE& first); // into SHAPE_getChainSize bytes

// The new shapes below are null when there is no room, or when attachments would have to follow 16 MB of
// pixels.
OwnedShape SHAPE_clone(const SHAPE& shape);
// One with this header and the attachments of `source`. Its pixels are yet to be written, and not packed.
OwnedShape SHAPE_derive(std::string_view tag, SHAPE head, const SHAPE& source);
// A copy whose pixels are no packed block any more. Null as well when that block is damaged.
OwnedShape SHAPE_unpackBlock(const SHAPE& shape);
