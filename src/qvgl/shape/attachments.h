// Finds and copies a shape's attachments, which follow its pixels as a linked chain: a palette, a name (which
// also records the shape's device texture), an information block, a tag, a sub-image table.
#pragma once

#include "qvgl/shape/shape.h"

#include <span>
#include <string_view>

const SHAPE* SHAPE_getNext(const SHAPE& attachment); // null after the last
// Returns the size in bytes including the header, or 0 for an unknown kind.
std::size_t SHAPE_getAttachmentSize(const SHAPE& attachment);

// These return the first attachment of their kind from this one on, or null or an empty view.
const SHAPE* SHAPE_findPalette(const SHAPE& shape);
inline SHAPE* SHAPE_findPalette(SHAPE& shape)
{
    return const_cast<SHAPE*>(SHAPE_findPalette(std::as_const(shape)));
}
std::span<std::byte> SHAPE_findNameText(SHAPE& shape);
std::string_view SHAPE_findTagText(const SHAPE& shape);
std::span<const std::byte> SHAPE_findInfo(const SHAPE& shape);
std::span<const std::byte> SHAPE_findSubShapeTable(const SHAPE& shape); // units of 8 bytes

// In a copy, every attachment is aligned to 16 bytes, and the name no longer refers to a device texture.
std::size_t SHAPE_getChainSize(const SHAPE& first);
SHAPE& SHAPE_copyChain(void* destination, const SHAPE& first); // into SHAPE_getChainSize bytes

// The functions below return null if memory runs out, or if attachments would follow over 16 MB of pixels.
OwnedShape SHAPE_clone(const SHAPE& shape);
// Returns a shape with this header, uninitialised and unpacked pixels, and the attachments of `source`.
OwnedShape SHAPE_derive(std::string_view tag, SHAPE head, const SHAPE& source);
// Returns a copy with its pixels decompressed, or null if the packed data is damaged.
OwnedShape SHAPE_unpackBlock(const SHAPE& shape);
