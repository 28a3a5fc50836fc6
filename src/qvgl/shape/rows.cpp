/*
 * Chooses one conversion function when a RowConverter is built and then runs it on any number of
 * pixel runs. The function comes from kSteps for two different formats, and is a plain copy
 * otherwise. For a paletted source the palette is translated to the destination format once, in
 * advance, so each pixel costs only a lookup. All functions have the same signature, and those
 * without need of the palette ignore it.
 */
#include "qvgl/shape/rows.h"

#include "qvgl/shape/pixels.h"

namespace
{

using namespace Pixel;
using Function = RowConverter::Function;

// Copying by bytes allows any alignment. A 3-byte pixel fills part of a zeroed 32-bit word, so
// nothing beyond the pixel is read and the remaining byte is 0.
template<std::size_t kBytes>
Word load(const std::byte* pixels, std::size_t index)
{
    std::conditional_t<kBytes == 2, std::uint16_t, Word> pixel = 0;
    std::memcpy(&pixel, pixels + index * kBytes, kBytes);
    return pixel;
}

// With 3 bytes the top byte of the value is dropped and the next pixel stays untouched.
template<std::size_t kBytes>
void store(std::byte* pixels, std::size_t index, Word value)
{
    const auto pixel = std::conditional_t<kBytes == 2, std::uint16_t, Word>(value);
    std::memcpy(pixels + index * kBytes, &pixel, kBytes);
}

// Each pixel through these functions, the first one first.
template<std::size_t kFromBytes, std::size_t kToBytes, auto... kChanges>
void change(std::byte* __restrict to, const std::byte* __restrict from, std::size_t pixels,
            const ShapePalette&)
{
    // Both pointers are declared __restrict, so a run can't be converted in place.
    const auto one = [&](std::size_t i)
    {
        Word pixel = load<kFromBytes>(from, i);
        ((pixel = kChanges(pixel)), ...);
        store<kToBytes>(to, i, pixel);
    };
    // A loop of a known length is one that the compiler does with vectors.
    constexpr std::size_t kAtOnce = 16;
    // 40 pixels are done as two blocks of 16 and then 8 single ones.
    std::size_t done = 0;
    for (; done + kAtOnce <= pixels; done += kAtOnce)
        for (std::size_t i = 0; i < kAtOnce; ++i)
            one(done + i);
    for (; done < pixels; ++done)
        one(done);
}

// Differs from a conversion through 32 bits, in which transparent pixels become black.
constexpr Word from1555To565(Word p)
{
    // Red and green move up by one bit, and the mask drops the alpha and the shifted blue. Green's
    // top bit is repeated as its new lowest bit, so 31 becomes 63 and 16 becomes 33.
    return (p << 1 & 0xFFC0) | (p >> 4 & 0x20) | (p & 0x1F);
}

template<std::size_t kBits>
void copy(std::byte* to, const std::byte* from, std::size_t pixels, const ShapePalette&)
{
    // Rounds up to whole bytes: three pixels of 4 bits take 2 bytes.
    std::memcpy(to, from, (pixels * kBits + 7) / 8);
}

// Swapping is its own inverse, so one function serves both directions between p4 and p4High.
void swapNibbles(std::byte* to, const std::byte* from, std::size_t pixels, const ShapePalette&)
{
    for (std::size_t i = 0; i < (pixels + 1) / 2; ++i)
        to[i] = from[i] << 4 | from[i] >> 4;
}

// The even pixel is in the low half, as in p4. A p4High row has to go through swapNibbles first.
Word nibble(const std::byte* pixels, std::size_t index)
{
    return Word(pixels[index / 2]) >> index % 2 * 4 & 15;
}

void partNibbles(std::byte* to, const std::byte* from, std::size_t pixels, const ShapePalette&)
{
    for (std::size_t i = 0; i < pixels; ++i)
        to[i] = std::byte(nibble(from, i));
}

void joinNibbles(std::byte* to, const std::byte* from, std::size_t pixels, const ShapePalette&)
{
    // Only the low 4 bits of an index survive, so 0x1F becomes 15. With an odd count the last high
    // half is 0.
    for (std::size_t i = 0; i < pixels; i += 2)
        to[i / 2] = (from[i] & std::byte(15)) | (i + 1 < pixels ? from[i + 1] << 4 : std::byte(0));
}

// The palette must already be in the destination format, because its entries are stored without
// further change.
template<std::size_t kFromBits, std::size_t kToBytes>
void lookUp(std::byte* to, const std::byte* from, std::size_t pixels, const ShapePalette& palette)
{
    for (std::size_t i = 0; i < pixels; ++i)
        store<kToBytes>(to, i, palette[kFromBits == 4 ? nibble(from, i) : Word(from[i])]);
}

// Clamps first, since converting a float that is out of range to an integer is undefined.
Word toByte(float value)
{
    return Word(std::clamp(value, 0.0f, 255.0f));
}

// Two neighbouring pixels share their colour, also across the end of a row. The very last pixel may be alone,
// and then has no V.
void fromYuv(std::byte* to, const std::byte* from, std::size_t pixels, const ShapePalette&)
{
    for (std::size_t i = 0; i < pixels; ++i)
    {
        // Four bytes hold two pixels: the first brightness, U, the second brightness, V.
        const std::byte* pair = from + i / 2 * 4;
        const float y = float(from[i * 2]) * 1.0625f, u = float(pair[1]) - 128;
        // For pixel 4 of 5, (4 | 1) < 5 fails; its V would be byte 11 of a run that has only 10.
        const float v = (i | 1) < pixels ? float(pair[3]) - 128 : 0;
        store<4>(to, i,
                 of(255, toByte(y + 1.14f * v), toByte(y - 0.581f * v - 0.394f * u), toByte(y + 2.028f * u)));
    }
}

float lumaOf(float red, float green, float blue)
{
    return 0.114f * blue + 0.587f * green + 0.299f * red;
}

void toYuv(std::byte* to, const std::byte* from, std::size_t pixels, const ShapePalette&)
{
    for (std::size_t i = 0; i < pixels; ++i)
    {
        // i ^ 1 pairs 4 with 5. A last pixel without a partner is paired with itself.
        const Word own = load<4>(from, i), other = load<4>(from, std::min(i ^ 1, pixels - 1));
        const auto channel = [](Word pixel, int shift) { return float(pixel >> shift & 255); };
        const auto mean = [&](int shift) { return (channel(own, shift) + channel(other, shift)) / 2; };
        const float luma = lumaOf(mean(16), mean(8), mean(0));
        // Even pixels carry U, from blue, and odd ones V, from red; both use the mean colour of
        // the pair.
        const float chroma = i % 2 ? (mean(16) - luma) * 0.877f : (mean(0) - luma) * 0.493f;
        // Brightness comes from the pixel alone, not from the pair, and is scaled to 16 to 240.
        const Word y = toByte(lumaOf(channel(own, 16), channel(own, 8), channel(own, 0))) * 224 / 255 + 16;
        store<2>(to, i, y | toByte(chroma + 128) << 8);
    }
}

using enum ShapeCode;

struct Step
{
    ShapeCode from, to;
    Function convert;
    Word (*entry)(Word) = nullptr; // from a palette's colour to a pixel, where there is a palette
};

// Needed although it changes nothing: with a null entry the constructor would not expand the
// palette, and all lookups would give 0.
constexpr Word asItIs(Word colour)
{
    return colour;
}

// Pairs missing here, such as r8g8b8 to r5g6b5, take more than one step. Each pair may occur once,
// as the constructor doesn't stop at a match and the last one would win.
constexpr Step kSteps[] = {
    {p4High, p4, swapNibbles},
    {p4, p4High, swapNibbles},
    {p4, p8, partNibbles},
    {p4, a1r5g5b5, lookUp<4, 2>, to1555},
    {p4, r5g6b5, lookUp<4, 2>, to565},
    {p4, a8r8g8b8, lookUp<4, 4>, asItIs},
    {p8, p4, joinNibbles},
    {p8, a1r5g5b5, lookUp<8, 2>, to1555},
    {p8, r5g6b5, lookUp<8, 2>, to565},
    {p8, a4r4g4b4, lookUp<8, 2>, to4444},
    {p8, r8g8b8, lookUp<8, 3>, to888},
    {p8, a8r8g8b8, lookUp<8, 4>, asItIs},
    {a1r5g5b5, r5g6b5, change<2, 2, from1555To565>},
    {a1r5g5b5, a4r4g4b4, change<2, 2, from1555, to4444>},
    {a1r5g5b5, a8r8g8b8, change<2, 4, from1555>},
    {r5g6b5, a1r5g5b5, change<2, 2, from565, to1555>},
    {r5g6b5, a4r4g4b4, change<2, 2, from565, to4444>},
    {r5g6b5, r8g8b8, change<2, 3, from565>},
    {r5g6b5, a8r8g8b8, change<2, 4, from565>},
    {r8g8b8, a8r8g8b8, change<3, 4, from888>},
    {a4r4g4b4, a8r8g8b8, change<2, 4, from4444>},
    {a6r6g6b6, a8r8g8b8, change<3, 4, from6666>},
    {a2r10g10b10, a8r8g8b8, change<4, 4, from2101010>},
    {a8l8, a8r8g8b8, change<2, 4, from88>},
    {yuv, a8r8g8b8, fromYuv},
    {a8r8g8b8, a1r5g5b5, change<4, 2, to1555>},
    {a8r8g8b8, r5g6b5, change<4, 2, to565>},
    {a8r8g8b8, r8g8b8, change<4, 3, to888>},
    {a8r8g8b8, a4r4g4b4, change<4, 2, to4444>},
    {a8r8g8b8, a6r6g6b6, change<4, 3, to6666>},
    {a8r8g8b8, a2r10g10b10, change<4, 4, to2101010>},
    {a8r8g8b8, a8l8, change<4, 2, to88>},
    {a8r8g8b8, yuv, toYuv},
};

// By whole bytes of a pixel.
constexpr Function kCopies[] = {copy<4>, copy<8>, copy<16>, copy<24>, copy<32>};

} // namespace

// Dividing the bits by 8 selects the copy: 4 bits give index 0, and 32 give 4. Two different
// formats without a step would silently keep this copy, hence the precondition on the formats.
RowConverter::RowConverter(ShapeCode from, ShapeCode to, const SHAPE& shape)
    : m_convert(kCopies[SHAPE_getStorageBits(from) / 8])
{
    for (const Step& step : kSteps)
        if (step.from == from && step.to == to)
        {
            m_convert = step.convert;
            // The converted colours are stored in the converter, which keeps no reference to the
            // shape.
            if (step.entry)
                std::ranges::transform(SHAPE_expandPalette(shape), m_palette.begin(), step.entry);
        }
}
