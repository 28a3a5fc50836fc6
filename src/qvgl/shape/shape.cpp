/*
 * Lays out, creates and reads shapes. A shape is one block of memory: a header, the pixels of all
 * levels from the largest down, then an optional palette, info and name, linked by offsets.
 * SHAPE_create measures a plan with layOut and allocates that much; SHAPE_init runs layOut again
 * on the same plan, so both agree on every position. Positions of levels are not stored but
 * recomputed by SHAPE_getLevel, on which all pixel access and size calculations rest.
 */
#include "qvgl/shape/shape.h"

#include "qvgl/shape/swizzle.h"
#include "system/byte_order.h"
#include "system/memory.h"

namespace
{

// By code. Many belong to formats that can be measured and copied here, but neither converted nor drawn.
constexpr std::array<std::uint8_t, 128> kBits = []
{
    // Codes that aren't listed keep 0 bits, which layOut takes as a sign that a plan can't be
    // built.
    std::array<std::uint8_t, 128> bits = {};
    const auto have = [&](std::uint8_t count, std::initializer_list<std::size_t> codes)
    {
        for (const std::size_t code : codes)
            bits[code] = count;
    };
    have(4, {0x01, 0x10, 0x18, 0x1e, 0x40, 0x58, 0x60, 0x79, 0x7a});
    have(8, {0x02, 0x11, 0x12, 0x19, 0x41, 0x59, 0x61, 0x62, 0x64, 0x7b});
    have(12, {0x1c, 0x6c});
    have(15, {0x03, 0x15, 0x20, 0x2d, 0x39, 0x42, 0x5a, 0x7e});
    have(16, {0x06, 0x13, 0x14, 0x1a, 0x29, 0x5b, 0x5c, 0x65, 0x67, 0x68, 0x6d, 0x78});
    have(24, {0x04, 0x22, 0x24, 0x43, 0x5d, 0x66, 0x7f});
    have(32, {0x05, 0x16, 0x21, 0x2a, 0x2c, 0x2e, 0x5e, 0x6a, 0x7d});
    return bits;
}();

// A plan's header, and where its attachments begin: 0 where it has none.
struct Layout
{
    SHAPE head = {};
    std::size_t palette = 0, info = 0, name = 0, size = 0;
    int entries = 0;
};

SHAPE headOf(const ShapePlan& plan)
{
    constexpr int kMostPixels = 1'000'000'000;
    SHAPE head = {};
    // The sides are checked before they are multiplied and before they are narrowed to 16 bits.
    if (std::min(plan.width, plan.height) < 1 || std::max(plan.width, plan.height) > kShapeLongestSide ||
        plan.width * plan.height > kMostPixels)
        return head;
    // A plan with type 0 gets 32-bit pixels.
    head.code = SHAPE_codeForType(plan.type ? plan.type : 32);
    head.width = std::int16_t(plan.width);
    head.height = std::int16_t(plan.height);
    // The longer side sets the limit here: 256x64 may have 8 levels. A negative count becomes 0.
    head.mips = std::uint32_t(std::clamp(plan.mips, 0, SHAPE_getMostMips(plan.width, plan.height)));
    return head;
}

// Returns an empty layout, with size 0, for a plan that can't be built; SHAPE_getSize hands on
// that 0, and SHAPE_create turns it into null.
Layout layOut(const ShapePlan& plan)
{
    Layout layout = {headOf(plan)};
    const int bits = SHAPE_getBitsPerPixel(layout.head);
    if (!bits)
        return {};
    std::size_t end = sizeof(SHAPE) + SHAPE_getPixelDataSize(layout.head);
    if (bits <= 8 && plan.paletteBits)
    {
        const int entryBits = SHAPE_getStorageBits(SHAPE_paletteCodeForBits(plan.paletteBits));
        if (!entryBits)
            return {};
        // One entry for each possible index: 16 for 4 bits, 256 for 8.
        layout.entries = 1 << bits;
        // Rounds up to a multiple of 16, so an end of 1000 puts the palette at 1008.
        layout.palette = (end + 15) / 16 * 16;
        end = layout.palette + sizeof(SHAPE) + std::size_t(layout.entries * entryBits / 8);
    }
    // std::exchange returns the old end, where the attachment begins, while it moves the end past
    // it. The 8 extra bytes are the info's header.
    if (plan.infoSize > 0)
        layout.info = std::exchange(end, end + 8 + std::size_t(plan.infoSize));
    if (plan.nameSize > 0)
        layout.name = std::exchange(end, end + sizeof(SHAPE) + std::size_t(plan.nameSize));
    layout.size = end;
    // `next` counts from the previous attachment, so testing offsets from the start of the block
    // is the stricter check.
    return std::max({layout.palette, layout.info, layout.name}) <= kShapeFarthestNext ? layout : Layout();
}

void initPalette(SHAPE& palette, int entries)
{
    // The sizes must be set first: both SHAPE_getPixelDataSize and SHAPE_setPixel depend on them.
    palette.width = std::int16_t(entries);
    palette.height = 1;
    if (palette.code != ShapeCode::palette8888)
        return MEM_fillbytes(SHAPE_getPixels(palette), 0xFF, SHAPE_getPixelDataSize(palette));
    // An opaque grey ramp, in which entry 5 is 0xFF050505. Palettes in other formats start with
    // all bits set.
    for (int i = 0; i < entries; ++i)
        SHAPE_setPixel(palette, i, 0, 0, 0xFF000000 | std::uint32_t(i) * 0x010101);
}

// Guards single-pixel access. Packed and DXT data have no separate pixels to address, and the
// level is checked before its size is worked out.
bool hasPixel(const SHAPE& shape, int x, int y, int level)
{
    if (level < 0 || level > int(shape.mips) || shape.packed || SHAPE_isDxt(shape.code))
        return false;
    const ShapeLevel at = SHAPE_getLevel(shape, level);
    return x >= 0 && x < at.width && y >= 0 && y < at.height;
}

// How far up in its byte a pixel of 4 bits lies.
int nibbleShift(const SHAPE& shape, std::size_t bitOffset)
{
    // The pixel at bit offset 12 has bit 4 set, so it lies in the high half in p4 and in the low
    // half in p4High.
    return int(bitOffset & 4) ^ (shape.code == ShapeCode::p4High ? 4 : 0);
}

} // namespace

void SHAPE_free(SHAPE* shape)
{
    if (shape)
        shape->code = ShapeCode::none; // so that pointers to the freed shape can be recognised
    MEM_free(shape);
}

ShapeCode SHAPE_codeForType(int type)
{
    using enum ShapeCode;
    static constexpr std::pair<int, ShapeCode> kTypes[] = {
        {4, p4},          {8, p8},          {15, a1r5g5b5},   {555, a1r5g5b5}, {1555, a1r5g5b5},
        {16, r5g6b5},     {565, r5g6b5},    {24, r8g8b8},     {888, r8g8b8},   {32, a8r8g8b8},
        {8888, a8r8g8b8}, {4444, a4r4g4b4}, {6666, a6r6g6b6}, {484, yuv},      {2101010, a2r10g10b10}};
    // A type is either a number of bits, such as 16, or the digits of its channels, such as 565.
    // Unknown numbers give `none`.
    for (const auto& [number, code] : kTypes)
        if (number == type)
            return code;
    return none;
}

ShapeCode SHAPE_paletteCodeForBits(int bits)
{
    using enum ShapeCode;
    return bits == 15   ? palette1555
           : bits == 16 ? palette565
           : bits == 18 ? palette666
           : bits == 24 ? palette888
           : bits == 32 ? palette8888
                        : none;
}

bool SHAPE_isPaletteCode(ShapeCode code)
{
    // The binary search needs these in ascending order.
    static constexpr std::uint8_t kCodes[] = {0x20, 0x21, 0x22, 0x24, 0x29, 0x2a, 0x2c,
                                              0x2d, 0x2e, 0x30, 0x31, 0x32, 0x33, 0x38};
    return std::ranges::binary_search(kCodes, std::uint8_t(code));
}

int SHAPE_getBitsPerPixel(ShapeCode code)
{
    // The remainder keeps the index inside the table, so 0x82 is measured like 0x02.
    return kBits[std::size_t(code) % kBits.size()];
}

int SHAPE_getStorageBits(ShapeCode code)
{
    // 15-bit pixels take up two whole bytes.
    const int bits = SHAPE_getBitsPerPixel(code);
    return bits == 15 ? 16 : bits;
}

// Walks down from the top level, adding up sizes, so the cost grows with the level. A negative
// level is treated as 0.
ShapeLevel SHAPE_getLevel(const SHAPE& shape, int level)
{
    const int bits = SHAPE_getStorageBits(shape.code);
    const int block = SHAPE_isDxt(shape.code) ? 4 : 1;
    const auto blocks = [&](int side) { return std::size_t((side + block - 1) / block); };
    ShapeLevel at = {shape.width, shape.height, 0, 0, 0};
    for (;; --level)
    {
        // Counts in blocks of 4x4 for DXT: at 4 bits per pixel a block has 8 bytes, and a width of
        // 10 takes 3 blocks, or 24 bytes. Otherwise a block is one pixel, and 5 pixels of 4 bits
        // round up to 3 bytes.
        at.pitch = (blocks(at.width) * std::size_t(block * block * bits) + 7) / 8;
        at.size = at.pitch * blocks(at.height);
        if (level <= 0)
            return at;
        // No side falls below 1. In 32 bits, 8x2 takes 64 bytes, then 4x1 follows at offset 64 and
        // 2x1 at 80.
        at = {std::max(at.width / 2, 1), std::max(at.height / 2, 1), at.offset + at.size, 0, 0};
    }
}

std::size_t SHAPE_getPixelDataSize(const SHAPE& shape)
{
    const ShapeLevel last = SHAPE_getLevel(shape, shape.mips);
    return last.offset + last.size;
}

int SHAPE_getPitch(const SHAPE& shape)
{
    return (shape.width * SHAPE_getStorageBits(shape.code) + 7) / 8;
}

int SHAPE_getMostMips(int width, int height)
{
    // Halvings until the longer side is 1: 256 has a bit width of 9, which gives 8. The 1 in the
    // maximum prevents -1 for empty sides.
    return int(std::bit_width(unsigned(std::max({width, height, 1})))) - 1;
}

const std::byte* SHAPE_getPixels(const SHAPE& shape)
{
    const auto* start = reinterpret_cast<const std::byte*>(&shape);
    // If the pixels are elsewhere, the four bytes after the header hold their offset from the
    // start of the shape.
    return start + (shape.elsewhere ? BYTES_readLittle<std::uint32_t>(start + sizeof shape) : sizeof shape);
}

std::size_t SHAPE_getPixelBitOffset(const SHAPE& shape, int x, int y, int level)
{
    const ShapeLevel at = SHAPE_getLevel(shape, level);
    const auto bits = std::size_t(SHAPE_getStorageBits(shape.code));
    // The result is the start of the 4x4 block, the same for all 16 pixels in it.
    if (SHAPE_isDxt(shape.code))
        return (at.offset + at.pitch * std::size_t(y / 4)) * 8 + std::size_t(x / 4) * 16 * bits;
    // Swizzling applies within a level, so the level's offset is added separately.
    if (shape.swizzled && SHAPE_hasTiles(shape))
        return at.offset * 8 + SHAPE_swizzleBitOffset(at, x, y, int(bits));
    return (at.offset + at.pitch * std::size_t(y)) * 8 + std::size_t(x) * bits;
}

// Returns the raw bits, an index in paletted formats. Outside the shape it gives 0, which can't be
// told from a pixel that is 0.
std::uint32_t SHAPE_getPixel(const SHAPE& shape, int x, int y, int level)
{
    if (!hasPixel(shape, x, y, level))
        return 0;
    const std::size_t offset = SHAPE_getPixelBitOffset(shape, x, y, level);
    const std::byte* at = SHAPE_getPixels(shape) + offset / 8;
    const int bits = SHAPE_getStorageBits(shape.code);
    if (bits == 4)
        return std::uint32_t(*at) >> nibbleShift(shape, offset) & 15;
    // Zeroed first, because smaller pixels fill only part of it.
    std::uint32_t value = 0;
    std::memcpy(&value, at, std::size_t(bits / 8));
    return value;
}

void SHAPE_setPixel(SHAPE& shape, int x, int y, int level, std::uint32_t value)
{
    if (!hasPixel(shape, x, y, level))
        return;
    const std::size_t offset = SHAPE_getPixelBitOffset(shape, x, y, level);
    std::byte* at = SHAPE_getPixels(shape) + offset / 8;
    const int bits = SHAPE_getStorageBits(shape.code), shift = nibbleShift(shape, offset);
    // The other half of the byte belongs to a neighbouring pixel and must be kept.
    if (bits == 4)
        *at = (*at & ~std::byte(15 << shift)) | std::byte((value & 15) << shift);
    else
        std::memcpy(at, &value, std::size_t(bits / 8));
}

std::size_t SHAPE_getPixelDataSize(const ShapePlan& plan)
{
    return SHAPE_getPixelDataSize(headOf(plan));
}

std::size_t SHAPE_getSize(const ShapePlan& plan)
{
    return layOut(plan).size;
}

// The memory must hold SHAPE_getSize(plan) bytes, and that size must not be 0. The pixels are left
// as they were; only the attachments are cleared.
SHAPE& SHAPE_init(void* memory, const ShapePlan& plan)
{
    const Layout layout = layOut(plan);
    auto* const start = static_cast<std::byte*>(memory);
    SHAPE& shape = *::new (memory) SHAPE(layout.head);
    std::size_t last = 0;
    const auto attach = [&](std::size_t offset, ShapeCode code) -> SHAPE&
    {
        // Clears up to the end of the block, so attachments have to be added in ascending order,
        // or this would wipe those already filled.
        MEM_clear(start + offset, layout.size - offset);
        // The first attachment is linked from the shape itself, as `last` is still 0.
        reinterpret_cast<SHAPE*>(start + last)->next = std::uint32_t(offset - last);
        last = offset;
        start[offset] = std::byte(code);
        return *reinterpret_cast<SHAPE*>(start + offset);
    };
    if (layout.palette)
        initPalette(attach(layout.palette, SHAPE_paletteCodeForBits(plan.paletteBits)), layout.entries);
    if (layout.info)
    {
        attach(layout.info, ShapeCode::info);
        BYTES_writeLittle<std::uint32_t>(start + layout.info + 4, std::uint32_t(plan.infoSize));
    }
    if (layout.name)
    {
        SHAPE& name = attach(layout.name, ShapeCode::name);
        // A width of 0 stands for the usual name size.
        name.width = std::int16_t(plan.nameSize == kShapeNameSize ? 0 : plan.nameSize);
        name.height = kShapeNameHasText;
    }
    return shape;
}

OwnedShape SHAPE_create(const ShapePlan& plan, std::uint32_t memoryFlags)
{
    const std::size_t size = SHAPE_getSize(plan);
    char tag[48];
    std::snprintf(tag, sizeof tag, "SHP%dx%dx%d", plan.width, plan.height, plan.type);
    // A plan that can't be built has size 0 and yields null without an allocation.
    void* memory = size ? MEM_allocaligned(tag, size, 0, sizeof(SHAPE), memoryFlags) : nullptr;
    return OwnedShape(memory ? &SHAPE_init(memory, plan) : nullptr);
}
