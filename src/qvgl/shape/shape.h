// SHAPE, the one kind of picture: textures, glyphs, frames of a film. A shape is one block, the same in a
// file and in memory: this header, the pixels of all its levels, then its attachments (attachments.h).
//
//     OwnedShape flag = SHAPE_create({.width = 64, .height = 32, .type = 565, .nameSize = kShapeNameSize});
//     SHAPE_setPixel(*flag, 3, 4, 0, 0xF800);
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>

// Names of pixels give the channels from the highest bit to the lowest.
enum class ShapeCode : std::uint8_t
{
    none = 0,

    dxt1 = 0x60,
    dxt3 = 0x61,
    dxt5 = 0x62,
    a8 = 0x64,   // white, unless it has a palette
    a8l8 = 0x65, // as a texture: two numbers with a sign
    a6r6g6b6 = 0x66,
    yuv = 0x68, // two pixels are the bytes Y, U, Y, V
    a2r10g10b10 = 0x6a,
    a4r4g4b4 = 0x6d,
    r5g6b5 = 0x78,
    p4 = 0x79,     // numbers in a palette, the left pixel in the low half of a byte
    p4High = 0x7a, // the left pixel in the high half
    p8 = 0x7b,
    a8r8g8b8 = 0x7d,
    a1r5g5b5 = 0x7e,
    r8g8b8 = 0x7f,

    palette666 = 0x22, // the bytes red, green, blue, up to 63
    palette888 = 0x24, // and up to 255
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

// The head of a shape and of each of its attachments. They may lie at any address.
struct [[gnu::packed]] SHAPE
{
    ShapeCode code : 7;
    bool packed : 1;         // the pixels are a packed block (system/pack.h)
    std::uint32_t next : 24; // bytes from here to the next attachment; 0 in the last
    std::int16_t width, height;
    std::int16_t centreX, centreY;
    std::int32_t x : 12; // where SHAPE_blit draws it
    bool elsewhere : 1;  // the word behind the header says how far from here the data lies
    bool swizzled : 1;   // swizzle.h
    std::uint32_t spare : 2;
    std::int32_t y : 12;
    std::uint32_t mips : 4; // levels below the top one
};
static_assert(sizeof(SHAPE) == 16 && offsetof(SHAPE, width) == 4 && offsetof(SHAPE, centreX) == 8);

inline constexpr int kShapeLongestSide = 32764; // so that it still fits when it grows to whole DXT blocks
inline constexpr std::size_t kShapeFarthestNext = (1 << 24) - 1;

void SHAPE_free(SHAPE* shape); // null is ignored
struct ShapeDeleter
{
    void operator()(SHAPE* shape) const { SHAPE_free(shape); }
};
// A shape that was made, not one inside a file. It lies in the memory region.
using OwnedShape = std::unique_ptr<SHAPE, ShapeDeleter>;

// Formats. A type is how callers name one: 4, 8, 15, 16, 24, 32, or the bits of its channels, as 4444.
ShapeCode SHAPE_codeForType(int type); // none for what is no type
ShapeCode SHAPE_paletteCodeForBits(int bits);
bool SHAPE_isPaletteCode(ShapeCode code);
constexpr bool SHAPE_isDxt(ShapeCode code)
{
    return code >= ShapeCode::dxt1 && code <= ShapeCode::dxt5;
}
int SHAPE_getBitsPerPixel(ShapeCode code); // 15 where one bit of 16 is alpha; 0 for what holds no pixels
inline int SHAPE_getBitsPerPixel(const SHAPE& shape)
{
    return SHAPE_getBitsPerPixel(shape.code);
}
int SHAPE_getStorageBits(ShapeCode code); // the same with 16 for 15

// One level of the pixels as they lie when they are not packed.
struct ShapeLevel
{
    int width, height;
    std::size_t offset, size; // bytes
    std::size_t pitch;        // bytes of a row; in DXT of a row of 4 x 4 blocks
};
ShapeLevel SHAPE_getLevel(const SHAPE& shape, int level);
std::size_t SHAPE_getPixelDataSize(const SHAPE& shape); // all levels
int SHAPE_getPitch(const SHAPE& shape);                 // bytes for the top level's width
int SHAPE_getMostMips(int width, int height);           // down to 1 x 1

// The data of any attachment with a whole header.
const std::byte* SHAPE_getPixels(const SHAPE& shape);
inline std::byte* SHAPE_getPixels(SHAPE& shape)
{
    return const_cast<std::byte*>(SHAPE_getPixels(std::as_const(shape)));
}
// From the first pixel. In DXT: of the block that holds the pixel.
std::size_t SHAPE_getPixelBitOffset(const SHAPE& shape, int x, int y, int level);
inline auto* SHAPE_getPixelAddress(auto& shape, int x, int y, int level)
{
    return SHAPE_getPixels(shape) + SHAPE_getPixelBitOffset(shape, x, y, level) / 8;
}
// A pixel as it is stored. Outside the level, and in packed and DXT shapes, there is none: it reads as 0.
std::uint32_t SHAPE_getPixel(const SHAPE& shape, int x, int y, int level);
void SHAPE_setPixel(SHAPE& shape, int x, int y, int level, std::uint32_t value);

// A name attachment has the size of its text as its width, and this flag in its height. A width of 0 stands
// for the usual size, which is what a texture needs.
inline constexpr int kShapeNameHasText = 0x10, kShapeNameSize = 64;

// What a new shape is to hold.
struct ShapePlan
{
    int width = 0, height = 0;
    int type = 32;       // 0 is 32 as well
    int paletteBits = 0; // of an entry: 15, 16, 18, 24 or 32. For the types 4 and 8; 0 for no palette
    int mips = 0;
    int infoSize = 0, nameSize = 0; // 0 for no such attachment
};
// Both are 0 for a shape that cannot be; with attachments its pixels must end within 16 MB.
std::size_t SHAPE_getPixelDataSize(const ShapePlan& plan);
std::size_t SHAPE_getSize(const ShapePlan& plan);
// In SHAPE_getSize bytes. The pixels stay as they are; a palette of 32 bits runs from black to white, others
// are white.
SHAPE& SHAPE_init(void* memory, const ShapePlan& plan);
OwnedShape SHAPE_create(const ShapePlan& plan, std::uint32_t memoryFlags = 0); // null when it cannot
