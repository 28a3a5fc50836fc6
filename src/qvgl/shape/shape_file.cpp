/*
 * Checks the bytes of a shape file, then hands out pointers straight into them. SHAPE_openFile
 * runs findFileFault on the header and directory, which passes each distinct shape to
 * findChainFault; that walks along the shape's attachments, and the text of the first fault comes
 * back up to be reported. The entry functions check the index but rely on the offsets, so a file
 * must pass SHAPE_openFile before they are used.
 */
#include "qvgl/shape/shape_file.h"

#include "file/files.h"
#include "qvgl/object/debug_print.h"
#include "qvgl/shape/attachments.h"
#include "system/byte_order.h"
#include "system/memory.h"
#include "system/pack.h"

#include <ranges>
#include <set>

namespace
{

using Bytes = std::span<const std::byte>;

constexpr std::string_view kSound, kCut = "has a picture that is cut short";

std::span<const ShapeFile::Entry> entriesOf(const ShapeFile& file)
{
    return {reinterpret_cast<const ShapeFile::Entry*>(&file + 1), file.count};
}

bool hasPossibleSize(const SHAPE& shape)
{
    constexpr int kMostEntries = 4096;
    const int width = shape.width, height = shape.height;
    // The limits below apply to a palette as well, so it has 1 to 4096 entries.
    if (SHAPE_isPaletteCode(shape.code) && (shape.packed || height != 1 || width > kMostEntries))
        return false;
    // The sides are tested before the mip count, so SHAPE_getMostMips gets only possible ones. A
    // negative side fails the minimum.
    return std::min(width, height) >= 1 && std::max(width, height) <= kShapeLongestSide &&
           int(shape.mips) <= SHAPE_getMostMips(width, height);
}

// A packed shape can only be checked by unpacking it.
bool unpacks(const SHAPE& shape, Bytes block)
{
    const std::size_t size = SHAPE_getPixelDataSize(shape);
    // The size that the packed data claim must match the header's before memory is allocated for
    // it.
    if (PACK_unpackedsize(block) != size)
        return false;
    std::vector<std::byte> room(size);
    return PACK_decode(block, room) == size;
}

// Pixels or a palette. `own` reaches to the next attachment, `all` as far as the shape may.
std::string_view findPixelFault(Bytes own, Bytes all)
{
    const auto& shape = *reinterpret_cast<const SHAPE*>(own.data());
    if (own.size() < sizeof shape)
        return kCut;
    if (!SHAPE_getBitsPerPixel(shape))
        return "has a picture of an unknown format";
    if (!hasPossibleSize(shape))
        return "has a picture of an impossible size";
    if (shape.packed)
        return !shape.elsewhere && unpacks(shape, own.subspan(sizeof shape)) ? kSound
                                                                             : "has damaged packed pixels";
    const std::size_t size = SHAPE_getAttachmentSize(shape);
    if (!shape.elsewhere)
        return size <= own.size() ? kSound : kCut;
    if (own.size() < sizeof shape + 4)
        return kCut;
    const std::size_t offset = BYTES_readLittle<std::uint32_t>(&own[sizeof shape]);
    // The offset counts from the header, while `size` includes the header, which is therefore
    // taken off. With an offset of 64 and a size of 116, `all` must hold 164 bytes.
    return offset + size - sizeof shape <= all.size() ? kSound : kCut;
}

std::string_view findAttachmentFault(Bytes own, Bytes all)
{
    const auto& attachment = *reinterpret_cast<const SHAPE*>(own.data());
    switch (attachment.code)
    {
    case ShapeCode::tag:
        // The text starts after the first word, whose presence findChainFault has checked, and
        // must end before the next attachment.
        return std::find(own.begin() + 4, own.end(), std::byte(0)) != own.end() ? kSound : kCut;
    case ShapeCode::name:
    case ShapeCode::info:
    case ShapeCode::subShapes:
        // The fields up to `height` take 8 bytes and must be present before the size is worked out
        // from them.
        return own.size() >= 8 && SHAPE_getAttachmentSize(attachment) <= own.size() ? kSound : kCut;
    default:
        return findPixelFault(own, all);
    }
}

// The attachments lie within `room`; pixels that lie elsewhere, within the bytes.
std::string_view findChainFault(Bytes bytes, std::size_t room)
{
    constexpr std::size_t kFirstWord = 4;
    for (std::size_t at = 0;;)
    {
        if (at + kFirstWord > room)
            return kCut;
        // The low byte holds the code and the `packed` flag, the rest `next`: 0x00041078 is an
        // r5g6b5 shape whose next attachment begins 0x410 bytes on.
        const std::size_t next = BYTES_readLittle<std::uint32_t>(&bytes[at]) >> 8;
        const Bytes all = bytes.subspan(at), own = all.first(next ? std::min(next, room - at) : room - at);
        // This refuses a `next` of 1 to 3, so each step moves on by at least 4 bytes and the loop
        // ends.
        if (own.size() < kFirstWord)
            return kCut;
        const std::string_view fault = at ? findAttachmentFault(own, all) : findPixelFault(own, all);
        if (!fault.empty() || !next)
            return fault;
        at += next;
    }
}

std::string_view findFileFault(Bytes image)
{
    const auto* file = reinterpret_cast<const ShapeFile*>(image.data());
    if (image.size() < sizeof *file || std::memcmp(file->magic, ShapeFile().magic, 4) != 0)
        return "is no file of pictures";
    const std::size_t directory = sizeof *file + std::size_t(file->count) * sizeof(ShapeFile::Entry);
    if (file->size > image.size() || directory > file->size)
        return "is cut short";
    image = image.first(file->size);

    // Shapes must not overlap, because textures write into their name attachments.
    std::set<std::size_t> starts;
    // The set sorts the offsets and drops repeats, so several entries may share one shape.
    for (const ShapeFile::Entry& entry : entriesOf(*file))
        starts.insert(std::size_t(entry.offset));
    std::size_t end = image.size();
    // Going backwards, each shape may reach up to the start of the one after it. In a file of 4096
    // bytes with shapes at 48 and 2048, the later one gets 2048 bytes and the earlier one 2000.
    for (const std::size_t start : starts | std::views::reverse)
    {
        if (start < directory || start > end)
            return "has a picture outside itself";
        if (const auto fault = findChainFault(image.subspan(start), end - start); !fault.empty())
            return fault;
        end = start;
    }
    return kSound;
}

} // namespace

std::string_view SHAPE_findFault(Bytes bytes)
{
    return findChainFault(bytes, bytes.size());
}

ShapeFile* SHAPE_openFile(std::span<std::byte> image, std::string_view source)
{
    const std::string_view fault = image.empty() ? "cannot be read" : findFileFault(image);
    if (fault.empty())
        return reinterpret_cast<ShapeFile*>(image.data());
    QVGL::ReportRefusal("SHAPE_openFile", source, fault);
    return nullptr;
}

ShapeFile* SHAPE_loadFile(std::string_view path)
{
    const LoadedFile loaded = APP_loadfile("Shapes", path);
    ShapeFile* file = SHAPE_openFile({static_cast<std::byte*>(loaded.data), loaded.size}, path);
    // On refusal the caller gets no pointer to the block, so it must be freed here.
    if (!file)
        MEM_free(loaded.data);
    return file;
}

std::string_view SHAPE_getEntryName(const ShapeFile& file, std::size_t index)
{
    if (index >= file.count)
        return {};
    const std::string_view name(entriesOf(file)[index].name, sizeof ShapeFile::Entry::name);
    // A name of four characters has no terminator; then find returns npos and substr keeps all
    // four.
    return name.substr(0, name.find('\0'));
}

SHAPE* SHAPE_getEntry(ShapeFile& file, std::size_t index)
{
    if (index >= file.count)
        return nullptr;
    return reinterpret_cast<SHAPE*>(reinterpret_cast<std::byte*>(&file) + entriesOf(file)[index].offset);
}

// Among entries of the same name, the first one wins.
SHAPE* SHAPE_findEntry(ShapeFile& file, std::string_view name)
{
    for (std::size_t i = 0; i < file.count; ++i)
        if (SHAPE_getEntryName(file, i) == name)
            return SHAPE_getEntry(file, i);
    return nullptr;
}
