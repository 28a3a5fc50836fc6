/*
 * Changes the pixel format of shapes in steps that a table lays out, where each step makes a new
 * shape. SHAPE_converttype keeps a fixed order: convertPixels yields plain rows in the target
 * format, or in 32 bits if DXT is wanted; then missing mip levels are made; last, the result is
 * compressed or swizzled. The order matters, because the converter reads row after row and
 * compression encodes just the levels that exist. DXT sources are decoded to 32 bits before they
 * enter the table.
 */
#include "qvgl/shape/convert.h"

#include "qvgl/object/debug_print.h"
#include "qvgl/shape/attachments.h"
#include "qvgl/shape/dxt.h"
#include "qvgl/shape/mips.h"
#include "qvgl/shape/rows.h"
#include "qvgl/shape/swizzle.h"
#include "system/print.h"

namespace
{

constexpr std::size_t kClasses = 12;

// From the format of a row towards that of a column, this one comes next; 0 where there is no way, as colours
// do not say which palette they would like. The diagonal names the formats.
constexpr std::uint8_t kNextFormat[kClasses][kClasses] = {
    {0x7a, 0x79, 0x79, 0x79, 0x79, 0x79, 0x79, 0x79, 0x79, 0x79, 0x79, 0x79},
    {0x7a, 0x79, 0x7b, 0x7e, 0x78, 0x7b, 0x7d, 0x7b, 0x7b, 0x7b, 0x7d, 0x7d},
    {0x79, 0x79, 0x7b, 0x7e, 0x78, 0x7f, 0x7d, 0x6d, 0x7d, 0x7d, 0x7d, 0x7d},
    {0x00, 0x00, 0x00, 0x7e, 0x78, 0x78, 0x7d, 0x6d, 0x7d, 0x7d, 0x7d, 0x7d},
    {0x00, 0x00, 0x00, 0x7e, 0x78, 0x7f, 0x7d, 0x6d, 0x7d, 0x7d, 0x7d, 0x7d},
    {0x00, 0x00, 0x00, 0x7d, 0x7d, 0x7f, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d},
    {0x00, 0x00, 0x00, 0x7e, 0x78, 0x7f, 0x7d, 0x6d, 0x66, 0x6a, 0x68, 0x65},
    {0x00, 0x00, 0x00, 0x7d, 0x7d, 0x7d, 0x7d, 0x6d, 0x7d, 0x7d, 0x7d, 0x7d},
    {0x00, 0x00, 0x00, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x66, 0x7d, 0x7d, 0x7d},
    {0x00, 0x00, 0x00, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x6a, 0x7d, 0x7d},
    {0x00, 0x00, 0x00, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x68, 0x7d},
    {0x00, 0x00, 0x00, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x7d, 0x65}};

ShapeCode formatOf(std::size_t converterClass)
{
    return ShapeCode(kNextFormat[converterClass][converterClass]);
}

OwnedShape convertOneStep(const SHAPE& source, ShapeCode from, ShapeCode to, bool withMips)
{
    SHAPE head = source;
    head.code = to;
    head.mips = withMips ? head.mips : 0;
    char tag[32];
    std::snprintf(tag, sizeof tag, "%dto%d", SHAPE_getBitsPerPixel(from), SHAPE_getBitsPerPixel(to));
    OwnedShape made = SHAPE_derive(tag, head, source);
    if (!made)
        return nullptr;

    const RowConverter convert(from, to, source);
    const std::byte* in = SHAPE_getPixels(source);
    std::byte* out = SHAPE_getPixels(*made);
    // Only formats with 4 bits a pixel can have unused bits at a row's end.
    if (SHAPE_getBitsPerPixel(from) > 4 && SHAPE_getBitsPerPixel(to) > 4)
    {
        // All levels are converted as one run: an 8 x 8 shape of 32 bits without mip levels has
        // 256 bytes, so 256 * 8 / 32 = 64 pixels. Without mip levels, `head` covers the top level
        // alone, and the run ends there.
        convert(out, in, SHAPE_getPixelDataSize(head) * 8 / std::size_t(SHAPE_getStorageBits(to)));
        return made;
    }
    for (int level = 0; level <= int(head.mips); ++level)
    {
        // `in` and `out` run on from one level into the next, so they advance by the full pitch
        // even where a row's pixels end earlier.
        const ShapeLevel read = SHAPE_getLevel(source, level), written = SHAPE_getLevel(head, level);
        for (int y = 0; y < read.height; ++y, in += read.pitch, out += written.pitch)
            convert(out, in, std::size_t(read.width));
    }
    return made;
}

// Converts a shape with plain rows. At least one conversion step is always made, so the result is a new
// shape.
OwnedShape convertRows(const SHAPE& source, ShapeCode target, bool withMips)
{
    const auto first = SHAPE_converterClass(source.code), goal = SHAPE_converterClass(target);
    // Both classes are dereferenced below, which relies on ERROR_report not returning.
    if (!first || !goal)
        ERROR_report("SHAPE_converttype - UNABLE TO CONVERT TO TARGET SHAPE TYPE.\n"
                     "Initial shape type ($%02x). Target shape type ($%02x)\n",
                     unsigned(source.code), unsigned(target));
    const auto next = ShapeCode(kNextFormat[*first][*goal]);
    if (next == ShapeCode::none)
    {
        QVGL::DebugPrintf(0, "SHAPE_converttype - colours ($%02x) cannot become numbers in a palette\n",
                          unsigned(source.code));
        return nullptr;
    }
    // From 0x66 to 0x65, the table first gives 0x7d, and the call below goes on from there to
    // 0x65. If both classes are equal, the entry is the format itself, and a single step copies
    // the pixels.
    OwnedShape made = convertOneStep(source, formatOf(*first), next, withMips);
    if (!made || next == formatOf(*goal))
        return made;
    return convertRows(*made, target, withMips);
}

OwnedShape convertPixels(const SHAPE& shape, ShapeCode target, bool withMips)
{
    const LinearShape linear(shape);
    if (!linear)
        return nullptr;
    if (!SHAPE_isDxt(linear->code))
        return convertRows(*linear, target, withMips);
    OwnedShape decoded = SHAPE_unpack(*linear);
    // If the levels are to go, another step is made even for the same format, because
    // convertOneStep is what drops them.
    if (!decoded || (target == decoded->code && withMips))
        return decoded;
    return convertRows(*decoded, target, withMips);
}

// The header of a shape in whole blocks of 4 x 4.
SHAPE headInBlocks(SHAPE head, ShapeCode code)
{
    head.code = code;
    // DXT stores whole blocks, so a width of 5 becomes 8, while 8 stays 8.
    head.width = std::int16_t((head.width + 3) / 4 * 4);
    head.height = std::int16_t((head.height + 3) / 4 * 4);
    head.swizzled = false;
    return head;
}

} // namespace

std::optional<std::size_t> SHAPE_converterClass(ShapeCode code)
{
    using enum ShapeCode;
    // Palettes share a class with pixels of the same layout. No code on the right also stands on
    // the left, so one replacement is enough.
    static constexpr std::pair<ShapeCode, ShapeCode> kAlike[] = {{a8, p8},
                                                                 {palette1555, a1r5g5b5},
                                                                 {palette565, r5g6b5},
                                                                 {palette888, r8g8b8},
                                                                 {palette8888, a8r8g8b8}};
    for (const auto& [other, like] : kAlike)
        if (code == other)
            code = like;
    for (std::size_t i = 0; i < kClasses; ++i)
        if (formatOf(i) == code)
            return i;
    return std::nullopt;
}

OwnedShape SHAPE_converttype(const SHAPE* shape, ShapeCode target, ShapeSwizzle swizzle, ShapeMips mips)
{
    constexpr int kCompress = 0x80, kBest = 100;
    if (!shape)
        return nullptr;
    // The data already have the wanted DXT format, so undoing the packing avoids a lossy decoding
    // and encoding. The swizzle and mip choices play no part on this path.
    if (shape->packed && shape->code == target && SHAPE_isDxt(target))
        return SHAPE_unpackBlock(*shape);
    // A target with bit 0x80 set is compressed too, and becomes DXT1 unless it is dxt3 or dxt5.
    const bool compress = int(target) & kCompress || SHAPE_isDxt(target);
    OwnedShape made = convertPixels(*shape, compress ? ShapeCode::a8r8g8b8 : target, mips != ShapeMips::none);
    if (made && mips == ShapeMips::all && !made->mips)
        made = SHAPE_makeMips(*made);
    if (!made)
        return nullptr;
    if (compress)
        return SHAPE_compressDXT(*made, target == ShapeCode::dxt3 || target == ShapeCode::dxt5 ? 3 : 1,
                                 kBest);
    const bool swizzled =
        swizzle == ShapeSwizzle::asSource ? shape->swizzled : swizzle == ShapeSwizzle::always;
    return swizzled && made->code != ShapeCode::yuv ? SHAPE_swizzle(*made) : std::move(made);
}

OwnedShape SHAPE_unpack(const SHAPE& shape)
{
    // A packed DXT shape takes two calls: the first removes the packing and leaves DXT blocks, the
    // second decodes them.
    if (shape.packed || !SHAPE_isDxt(shape.code))
        return SHAPE_unpackBlock(shape);
    OwnedShape made = SHAPE_derive("undxt", headInBlocks(shape, ShapeCode::a8r8g8b8), shape);
    for (int level = 0; made && level <= int(shape.mips); ++level)
        DXT_decodeLevel(*made, shape, level);
    return made;
}

OwnedShape SHAPE_compressDXT(const SHAPE& shape, int kind, int quality)
{
    const OwnedShape colours = convertPixels(shape, ShapeCode::a8r8g8b8, true);
    if (!colours)
        return nullptr;
    // The header is rounded up but the pixels in `colours` are not, so a level of the result can
    // be larger than its source. DXT_encodeLevel allows for that.
    const SHAPE head = headInBlocks(*colours, kind == 1 ? ShapeCode::dxt1 : ShapeCode::dxt3);
    OwnedShape made = SHAPE_derive("dxtpacked", head, *colours);
    for (int level = 0; made && level <= int(head.mips); ++level)
        DXT_encodeLevel(*made, *colours, level, quality);
    return made;
}
