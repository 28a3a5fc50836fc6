// SHAPE is the image type for textures, glyphs and video frames. A shape is one block, laid out alike in
// files and in memory: this header, the pixels of all mip levels, then its attachments (attachments.h).
//
//     OwnedShape flag = SHAPE_create({.width = 64, .height = 32, .type = 565, .nameSize = kShapeNameSize});
//     SHAPE_setPixel(*flag, 3, 4, 0, 0xF800);
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>

// A pixel format's name lists its channels from the highest bit to the lowest.
enum class ShapeCode : std::uint8_t
{
    none = 0,

    dxt1 = 0x60,
    dxt3 = 0x61,
    dxt5 = 0x62,
    a8 = 0x64,   // white, unless it has a palette
    a8l8 = 0x65, // as a texture: two signed channels
    a6r6g6b6 = 0x66,
    yuv = 0x68, // two pixels are the bytes Y, U, Y, V
    a2r10g10b10 = 0x6a,
    a4r4g4b4 = 0x6d,
    r5g6b5 = 0x78,
    p4 = 0x79,     // palette indices, the left pixel in the low nibble
    p4High = 0x7a, // the left pixel in the high nibble
    p8 = 0x7b,
    a8r8g8b8 = 0x7d,
    a1r5g5b5 = 0x7e,
    r8g8b8 = 0x7f,

    palette666 = 0x22, // bytes of red, green and blue, 0 to 63
    palette888 = 0x24, // likewise, 0 to 255
    palette565 = 0x29,
    palette8888 = 0x2a,
    palette8565 = 0x2c, // a word with alpha in its highest byte
    palette1555 = 0x2d,
    palette8555 = 0x2e,

    name = 'i',
    info = 'o',
    tag = 'p',
    subShapes = '|'
};

// The header of a shape and of each of its attachments. It need not be aligned.
struct [[gnu::packed]] SHAPE
{
    ShapeCode code : 7;
    bool packed : 1;         // the pixels are compressed (system/pack.h)
    std::uint32_t next : 24; // bytes from here to the next attachment; 0 in the last
    std::int16_t width, height;
    std::int16_t centreX, centreY;
    std::int32_t x : 12; // where SHAPE_blit draws it
    bool elsewhere : 1;  // the word after the header holds the offset to the data
    bool swizzled : 1;   // swizzle.h
    std::uint32_t spare : 2;
    std::int32_t y : 12;
    std::uint32_t mips : 4; // mip levels below the top one
};
static_assert(sizeof(SHAPE) == 16 && offsetof(SHAPE, width) == 4 && offsetof(SHAPE, centreX) == 8);

inline constexpr int kShapeLongestSide = 32764; // still fits when rounded up to whole DXT blocks
inline constexpr std::size_t kShapeFarthestNext = (1 << 24) - 1;

void SHAPE_free(SHAPE* shape); // null is ignored
struct ShapeDeleter
{
    void operator()(SHAPE* shape) const { SHAPE_free(shape); }
};
// A shape allocated on its own in the memory region, not as part of a file.
using OwnedShape = std::unique_ptr<SHAPE, ShapeDeleter>;

// A type names a pixel format by its bits per pixel (4, 8, 15, 16, 24, 32) or per channel (such as 4444).
ShapeCode SHAPE_codeForType(int type); // none for an unknown type
ShapeCode SHAPE_paletteCodeForBits(int bits);
bool SHAPE_isPaletteCode(ShapeCode code);
constexpr bool SHAPE_isDxt(ShapeCode code)
{
    return code >= ShapeCode::dxt1 && code <= ShapeCode::dxt5;
}
int SHAPE_getBitsPerPixel(ShapeCode code); // 15 for a1r5g5b5; 0 for a code without pixels
inline int SHAPE_getBitsPerPixel(const SHAPE& shape)
{
    return SHAPE_getBitsPerPixel(shape.code);
}
int SHAPE_getStorageBits(ShapeCode code); // the same, but 16 for a1r5g5b5

// The layout of one mip level in unpacked pixel data.
struct ShapeLevel
{
    int width, height;
    std::size_t offset, size; // bytes
    std::size_t pitch;        // bytes per row; in DXT, per row of blocks
};
ShapeLevel SHAPE_getLevel(const SHAPE& shape, int level);
std::size_t SHAPE_getPixelDataSize(const SHAPE& shape); // all levels
int SHAPE_getPitch(const SHAPE& shape);                 // bytes per row of the top level
int SHAPE_getMostMips(int width, int height);           // down to 1 x 1

// Returns the data of a shape, or of any attachment that has a full header.
const std::byte* SHAPE_getPixels(const SHAPE& shape);
inline std::byte* SHAPE_getPixels(SHAPE& shape)
{
    return const_cast<std::byte*>(SHAPE_getPixels(std::as_const(shape)));
}
// Returns the offset from the first pixel; in DXT, that of the block which holds the pixel.
std::size_t SHAPE_getPixelBitOffset(const SHAPE& shape, int x, int y, int level);
inline auto* SHAPE_getPixelAddress(auto& shape, int x, int y, int level)
{
    return SHAPE_getPixels(shape) + SHAPE_getPixelBitOffset(shape, x, y, level) / 8;
}
// Access a pixel's raw value. Outside the level, and in packed or DXT shapes, it reads as 0 and is not
// written.
std::uint32_t SHAPE_getPixel(const SHAPE& shape, int x, int y, int level);
void SHAPE_setPixel(SHAPE& shape, int x, int y, int level, std::uint32_t value);

// A name attachment keeps its text's size in `width` and this flag in `height`. A width of 0 means
// kShapeNameSize. A shape needs a name to share its device texture.
inline constexpr int kShapeNameHasText = 0x10, kShapeNameSize = 64;

// Describes a shape that is to be created.
struct ShapePlan
{
    int width = 0, height = 0;
    int type = 32;       // 0 also means 32
    int paletteBits = 0; // per entry, for types 4 and 8: 15, 16, 18, 24 or 32; 0 for none
    int mips = 0;
    int infoSize = 0, nameSize = 0; // 0 for no such attachment
};
// Both return 0 for an impossible plan. A shape with attachments may have at most 16 MB of pixels.
std::size_t SHAPE_getPixelDataSize(const ShapePlan& plan);
std::size_t SHAPE_getSize(const ShapePlan& plan);
// Lays a shape out in SHAPE_getSize bytes, leaving the pixels uninitialised. A 32-bit palette becomes a grey
// ramp, any other white.
SHAPE& SHAPE_init(void* memory, const ShapePlan& plan);
OwnedShape SHAPE_create(const ShapePlan& plan, std::uint32_t memoryFlags = 0); // null on failure
