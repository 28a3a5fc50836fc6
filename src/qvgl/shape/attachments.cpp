/*
 * Walks, measures and copies the chain of attachments that hangs on a shape; each header holds the
 * byte offset from itself to the next, and 0 ends the chain. The find functions return pointers or
 * views into the shape's own memory, so these last no longer than the shape. The copying functions
 * measure the chain with chainSize, allocate, and then let append write it. Both must round
 * offsets alike, or the copy would overrun its memory. In a copy, pixels lie directly behind their
 * header, even if the source keeps them elsewhere.
 */
#include "qvgl/shape/attachments.h"

#include "system/byte_order.h"
#include "system/memory.h"
#include "system/pack.h"

namespace
{

// Information, tags and tables have only the first word of a header. A count follows it, or the tag's text.
constexpr std::size_t kFirstWord = 4, kShortHead = 8;

const std::byte* bytesOf(const SHAPE& attachment)
{
    return reinterpret_cast<const std::byte*>(&attachment);
}

std::size_t countOf(const SHAPE& attachment)
{
    return BYTES_readLittle<std::uint32_t>(bytesOf(attachment) + kFirstWord);
}

std::string_view textOf(const SHAPE& tag)
{
    return reinterpret_cast<const char*>(bytesOf(tag) + kFirstWord);
}

// The packed data's own header tells how long the block is, so a view of its first 10 bytes is
// enough to measure the whole.
std::span<const std::byte> packedBlockOf(const SHAPE& shape)
{
    constexpr std::size_t kLongestPackHeader = 10;
    return {SHAPE_getPixels(shape), PACK_packedsize({SHAPE_getPixels(shape), kLongestPackHeader})};
}

std::size_t dataSizeOf(const SHAPE& attachment)
{
    if (attachment.packed)
        return packedBlockOf(attachment).size();
    SHAPE head = attachment;
    // Swizzled, these two palettes exchange the second and third eight of every 32 entries, and so have gaps.
    if (head.swizzled && (head.code == ShapeCode(0x20) || head.code == ShapeCode(0x21)))
    {
        // The last group of 32 must reach as far as its farthest moved entry. With 10 entries, the
        // last two lie at 16 and 17, so 18 are counted; with 16, the second eight end at 23, so 24
        // are counted. From a rest of 24 on, nothing is added.
        const int rest = head.width % 32;
        head.width = std::int16_t(head.width + (rest >= 16 ? std::max(24 - rest, 0) : rest >= 8 ? 8 : 0));
    }
    return SHAPE_getPixelDataSize(head);
}

// The search starts with `first` itself and yields null when the chain ends without a match.
template<class Test>
const SHAPE* findWhere(const SHAPE& first, Test isIt)
{
    const SHAPE* attachment = &first;
    while (attachment && !isIt(attachment->code))
        attachment = SHAPE_getNext(*attachment);
    return attachment;
}

const SHAPE* find(const SHAPE& first, ShapeCode wanted)
{
    return findWhere(first, [&](ShapeCode code) { return code == wanted; });
}

std::span<const std::byte> dataOf(const SHAPE* attachment, std::size_t headSize)
{
    if (!attachment)
        return {};
    return std::span(bytesOf(*attachment), SHAPE_getAttachmentSize(*attachment)).subspan(headSize);
}

std::size_t roundUp(std::size_t size)
{
    return (size + 15) / 16 * 16;
}

// Returns its size.
std::size_t copyAttachment(std::byte* to, const SHAPE& attachment)
{
    const std::size_t size = SHAPE_getAttachmentSize(attachment);
    // Pixels may lie elsewhere, so they are copied separately and land right behind the new
    // header. Packed pixels stay packed, as `size` then counts the packed bytes.
    if (SHAPE_getBitsPerPixel(attachment) && size)
    {
        SHAPE& copy = *::new (to) SHAPE(attachment);
        copy.elsewhere = false;
        MEM_copy(SHAPE_getPixels(copy), SHAPE_getPixels(attachment), size - sizeof(SHAPE));
        return size;
    }
    MEM_copy(to, &attachment, size);
    constexpr std::size_t kShortestText = 5;
    // The text becomes QVGL and the number in the width field, so a width of 64 gives QVGL64. Five
    // bytes hold just QVGL and the final zero; snprintf cuts off digits that do not fit.
    if (attachment.code == ShapeCode::name && size >= sizeof(SHAPE) + kShortestText)
        std::snprintf(reinterpret_cast<char*>(to + sizeof(SHAPE)), size - sizeof(SHAPE), "QVGL%d",
                      attachment.width);
    return size;
}

// The chain from `rest` on goes behind an attachment of `size` bytes.
void append(SHAPE& first, std::size_t size, const SHAPE* rest)
{
    SHAPE* last = &first;
    for (; rest; rest = SHAPE_getNext(*rest))
    {
        auto* const start = reinterpret_cast<std::byte*>(last);
        // After 1050 bytes, the next attachment starts at 1056, and the 6 bytes between are
        // cleared so that the copy holds no stale memory.
        const std::size_t next = roundUp(size);
        MEM_clear(start + size, next - size);
        // The copied header still has the source's offset, which need not fit the new layout. It
        // is replaced here or, for the last attachment, after the loop.
        last->next = std::uint32_t(next);
        size = copyAttachment(start + next, *rest);
        last = reinterpret_cast<SHAPE*>(start + next);
    }
    last->next = 0;
}

// Returns the size of such a chain, or 0 if an attachment is too long for the 24-bit offset to the next one.
std::size_t chainSize(std::size_t size, const SHAPE* rest)
{
    std::size_t before = 0;
    for (; rest; rest = SHAPE_getNext(*rest))
    {
        if (!size || roundUp(size) > kShapeFarthestNext)
            return 0;
        before += roundUp(size);
        size = SHAPE_getAttachmentSize(*rest);
    }
    // The last attachment is neither rounded up nor held to the limit, as no offset has to reach
    // past it.
    return before + size;
}

// A size of 0, which chainSize returns on failure, becomes null here, so callers need one test for
// both kinds of failure.
void* allocate(std::string_view tag, std::size_t size, std::uint32_t flags)
{
    return size ? MEM_allocaligned(tag, size, 0, sizeof(SHAPE), flags) : nullptr;
}

} // namespace

const SHAPE* SHAPE_getNext(const SHAPE& attachment)
{
    return attachment.next ? reinterpret_cast<const SHAPE*>(bytesOf(attachment) + attachment.next) : nullptr;
}

std::size_t SHAPE_getAttachmentSize(const SHAPE& attachment)
{
    switch (attachment.code)
    {
    case ShapeCode::name:
        if (!(attachment.height & kShapeNameHasText))
            return sizeof(SHAPE);
        // The length is read as unsigned, so it can exceed 32767; 0 stands for the default length.
        return sizeof(SHAPE) + (attachment.width ? std::uint16_t(attachment.width) : kShapeNameSize);
    case ShapeCode::info:
        return kShortHead + countOf(attachment);
    case ShapeCode::tag:
        return kFirstWord + textOf(attachment).size() + 1;
    case ShapeCode::subShapes:
        return kShortHead + countOf(attachment) * 8;
    default:
        const std::size_t size = dataSizeOf(attachment);
        return size ? sizeof(SHAPE) + size : 0;
    }
}

const SHAPE* SHAPE_findPalette(const SHAPE& shape)
{
    return findWhere(shape, SHAPE_isPaletteCode);
}

std::span<std::byte> SHAPE_findNameText(SHAPE& shape)
{
    const std::span<const std::byte> text = dataOf(find(shape, ShapeCode::name), sizeof(SHAPE));
    return {const_cast<std::byte*>(text.data()), text.size()};
}

std::string_view SHAPE_findTagText(const SHAPE& shape)
{
    const SHAPE* tag = find(shape, ShapeCode::tag);
    return tag ? textOf(*tag) : std::string_view();
}

std::span<const std::byte> SHAPE_findInfo(const SHAPE& shape)
{
    return dataOf(find(shape, ShapeCode::info), kShortHead);
}

std::span<const std::byte> SHAPE_findSubShapeTable(const SHAPE& shape)
{
    return dataOf(find(shape, ShapeCode::subShapes), kShortHead);
}

std::size_t SHAPE_getChainSize(const SHAPE& first)
{
    return chainSize(SHAPE_getAttachmentSize(first), SHAPE_getNext(first));
}

SHAPE& SHAPE_copyChain(void* destination, const SHAPE& first)
{
    SHAPE& copy = *static_cast<SHAPE*>(destination);
    append(copy, copyAttachment(static_cast<std::byte*>(destination), first), SHAPE_getNext(first));
    return copy;
}

OwnedShape SHAPE_clone(const SHAPE& shape)
{
    void* memory = allocate(SHAPE_findTagText(shape), SHAPE_getChainSize(shape), kMemSecondAlignment);
    return OwnedShape(memory ? &SHAPE_copyChain(memory, shape) : nullptr);
}

OwnedShape SHAPE_derive(std::string_view tag, SHAPE head, const SHAPE& source)
{
    // The new pixels lie unpacked behind the header, so flags taken over from a source's header
    // must not survive.
    head.packed = head.elsewhere = false;
    const std::size_t size = sizeof head + SHAPE_getPixelDataSize(head);
    void* memory = allocate(tag, chainSize(size, SHAPE_getNext(source)), 0);
    if (!memory)
        return nullptr;
    OwnedShape shape(::new (memory) SHAPE(head));
    append(*shape, size, SHAPE_getNext(source));
    return shape;
}

OwnedShape SHAPE_unpackBlock(const SHAPE& shape)
{
    if (!shape.packed)
        return SHAPE_clone(shape);
    OwnedShape plain = SHAPE_derive("unShp", shape, shape);
    const std::size_t size = SHAPE_getPixelDataSize(shape);
    // A decoded length other than the one the header implies counts as damage, and the partly
    // filled shape is dropped.
    if (!plain || PACK_decode(packedBlockOf(shape), {SHAPE_getPixels(*plain), size}) != size)
        return nullptr;
    return plain;
}
