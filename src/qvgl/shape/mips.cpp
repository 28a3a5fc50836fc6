/*
 * Makes smaller levels of a shape by reducing each 2x2 block of pixels to one. The functions that
 * return a new shape pass through inRows, so the reduction itself sees only plain rows;
 * buildLevels then calls halve repeatedly, each time on the level it made before, and copies the
 * results into one larger shape. SHAPE_updateMips allocates nothing: it rewrites the levels below
 * the top one inside the shape, each from the level above it, so they have to be done from the
 * largest down.
 */
#include "qvgl/shape/mips.h"

#include "qvgl/shape/attachments.h"
#include "qvgl/shape/swizzle.h"
#include "system/byte_order.h"
#include "system/memory.h"

namespace
{

// Sums each channel of four pixels in place, without shifting it down. The sum needs 64 bits
// because four times 0xFF000000 overflows 32. Green values 1, 2, 2, 2 in r5g6b5 add up to 0xE0; a
// quarter is 0x38, and the mask 0x07E0 cuts off the fraction, leaving 0x20, which is 1.
template<class Word>
void average(SHAPE& half, const SHAPE& source, const ShapeChannels& channels)
{
    const auto pitch = std::size_t(SHAPE_getPitch(source));
    std::byte* to = SHAPE_getPixels(half);
    for (int y = 0; y < half.height; ++y)
    {
        // Each row is addressed afresh, so an odd last column or row of the source is skipped. The
        // target pointer just runs on, which works because rows of whole-byte pixels have no
        // padding.
        const std::byte* from = SHAPE_getPixelAddress(source, 0, 2 * y, 0);
        for (int x = 0; x < half.width; ++x, from += 2 * sizeof(Word), to += sizeof(Word))
        {
            std::uint64_t mean = 0;
            for (const std::uint64_t channel : channels)
            {
                const auto at = [&](std::size_t offset)
                { return BYTES_readLittle<Word>(from + offset) & channel; };
                mean |= (at(0) + at(sizeof(Word)) + at(pitch) + at(pitch + sizeof(Word))) / 4 & channel;
            }
            BYTES_writeLittle<Word>(to, Word(mean));
        }
    }
}

// Used where averaging is no option: the mean of two palette indices would name an unrelated
// colour, and SHAPE_getChannels has no masks for the 24-bit formats.
void pick(SHAPE& half, const SHAPE& source)
{
    // SHAPE_setPixel changes only its own half of a byte in p4, so with an odd width the unused
    // half at the end of a row would otherwise stay undefined.
    MEM_clear(SHAPE_getPixels(half), SHAPE_getPixelDataSize(half));
    for (int y = 0; y < half.height; ++y)
        for (int x = 0; x < half.width; ++x)
            SHAPE_setPixel(half, x, y, 0, SHAPE_getPixel(source, 2 * x, 2 * y, 0));
}

// Returns false if the format's pixels can't be averaged.
bool reduce(SHAPE& half, const SHAPE& source)
{
    using enum ShapeCode;
    const ShapeCode code = source.code;
    const ShapeChannels channels = SHAPE_getChannels(code);
    // These formats have no channel masks, so they must be caught before the test for empty
    // channels, which would refuse them.
    if (code == p4 || code == p8 || code == r8g8b8 || code == a6r6g6b6)
        pick(half, source);
    else if (code == a8r8g8b8)
        average<std::uint32_t>(half, source, channels);
    else if (channels != ShapeChannels())
        average<std::uint16_t>(half, source, channels);
    else
        return false;
    return true;
}

// Existing mips are copied rather than computed, so this also works for formats that reduce
// refuses, as long as the source has a level left.
OwnedShape halve(const SHAPE& source)
{
    // With mips, a side of 1 stays 1, as in SHAPE_getLevel, so the sizes match the level that is
    // copied. Without mips it becomes 0; a 1 would make average read a second row or column that
    // the source lacks.
    const int shortest = source.mips ? 1 : 0;
    SHAPE head = source;
    head.width = std::int16_t(std::max(head.width / 2, shortest));
    head.height = std::int16_t(std::max(head.height / 2, shortest));
    head.mips = source.mips ? source.mips - 1 : 0;
    OwnedShape half = SHAPE_derive("halfsized", head, source);
    // The source's level 1 and everything after it have exactly the layout of the new shape, so
    // one copy moves all levels.
    if (half && source.mips)
        MEM_copy(SHAPE_getPixels(*half), SHAPE_getPixelAddress(source, 0, 0, 1),
                 SHAPE_getPixelDataSize(head));
    else if (half && !reduce(*half, source))
        return nullptr;
    return half;
}

// Levels that the source already has are kept, since halve copies them; new ones are computed only
// after those run out.
OwnedShape buildLevels(const SHAPE& source, int levels)
{
    const int shorter = std::min<int>(source.width, source.height);
    SHAPE head = source;
    // The shorter side sets the limit: 256x64 gets at most 6 levels, ending at 4x1, so halve never
    // has to reduce a side of 1.
    head.mips = std::uint32_t(std::clamp(levels, 0, SHAPE_getMostMips(shorter, shorter)));
    OwnedShape made = SHAPE_derive("mipped", head, source), half;
    for (int level = 0; made && level <= int(head.mips); ++level)
    {
        // The previous half is read before the assignment frees it. Level 0 skips this and copies
        // the source itself.
        if (level && !(half = halve(half ? *half : source)))
            return nullptr;
        const ShapeLevel at = SHAPE_getLevel(head, level);
        MEM_copy(SHAPE_getPixels(*made) + at.offset, SHAPE_getPixels(half ? *half : source), at.size);
    }
    return made;
}

// Lets `make` work on plain rows; what it makes is swizzled as the shape was.
template<class Make>
OwnedShape inRows(const SHAPE& shape, Make make)
{
    const LinearShape linear(shape);
    OwnedShape made = linear ? make(*linear) : nullptr;
    // A failed `make` passes through here as null, without being swizzled.
    return made && shape.swizzled ? SHAPE_swizzle(*made) : std::move(made);
}

// Averages two channels in one addition: each mask holds every second channel, which leaves room for carries.
template<class Word, std::uint32_t evenChannels, std::uint32_t oddChannels>
void averageLevel(std::byte* pixels, const ShapeLevel& above, const ShapeLevel& level)
{
    // A level that is a single row or column is averaged with itself.
    const std::size_t right = above.width > 1 ? sizeof(Word) : 0, below = above.height > 1 ? above.pitch : 0;
    // A local copy, because writes through a byte pointer might change level.width as far as the
    // compiler can tell.
    const int width = level.width;
    for (std::size_t y = 0; y < std::size_t(level.height); ++y)
    {
        // The level above ends before this one begins, so reading and writing never overlap.
        const std::byte* from = pixels + above.offset + 2 * y * above.pitch;
        std::byte* to = pixels + level.offset + y * level.pitch;
        for (int x = 0; x < width; ++x, from += 2 * sizeof(Word), to += sizeof(Word))
        {
            // The odd channels move up by 24 bits, clear of the even ones. In a8r8g8b8 the four
            // channels then start at bits 0, 16, 32 and 48, with 8 free bits over each, while a
            // sum of four needs only 2.
            constexpr std::uint64_t kSpread = evenChannels | std::uint64_t(oddChannels) << 24;
            const auto spread = [&](std::size_t offset)
            {
                Word word;
                std::memcpy(&word, from + offset, sizeof word);
                return (word & evenChannels) | std::uint64_t(word & oddChannels) << 24;
            };
            // Dividing pushes each remainder into the gap below its channel, where the mask
            // removes it: 255, 255, 255 and 254 give 1019, and so 254.
            const std::uint64_t mean =
                (spread(0) + spread(right) + spread(below) + spread(below + right)) / 4 & kSpread;
            const auto word = Word((mean & evenChannels) | (mean >> 24 & oddChannels));
            std::memcpy(to, &word, sizeof word);
        }
    }
}

void reduceIndexedLevel(SHAPE& shape, int level, const ShapeLevel& above, const ShapeLevel& at)
{
    // Clamping repeats the only row or column of a level that is one pixel high or wide.
    const auto pixel = [&](int x, int y)
    { return SHAPE_getPixel(shape, std::min(x, above.width - 1), std::min(y, above.height - 1), level - 1); };
    for (int y = 0; y < 2 * at.height; y += 2)
        for (int x = 0; x < 2 * at.width; x += 2)
            SHAPE_setPixel(shape, x / 2, y / 2, level,
                           shape.code == ShapeCode::p8
                               ? pixel(x, y)
                               : (pixel(x, y) + pixel(x + 1, y) + pixel(x, y + 1) + pixel(x + 1, y + 1)) / 4);
}

void updateLevel(SHAPE& shape, int level)
{
    const ShapeLevel above = SHAPE_getLevel(shape, level - 1), at = SHAPE_getLevel(shape, level);
    std::byte* const pixels = SHAPE_getPixels(shape);
    // Neither mask may hold two adjacent channels, or the carries of the lower one would spill
    // into the upper.
    switch (shape.code)
    {
    case ShapeCode::a8r8g8b8:
        return averageLevel<std::uint32_t, 0x00FF00FF, 0xFF00FF00>(pixels, above, at);
    case ShapeCode::r5g6b5:
        return averageLevel<std::uint16_t, 0xF81F, 0x07E0>(pixels, above, at);
    case ShapeCode::a1r5g5b5:
        return averageLevel<std::uint16_t, 0x7C1F, 0x83E0>(pixels, above, at);
    case ShapeCode::a4r4g4b4:
        return averageLevel<std::uint16_t, 0x0F0F, 0xF0F0>(pixels, above, at);
    case ShapeCode::a8l8:
        return averageLevel<std::uint16_t, 0x00FF, 0xFF00>(pixels, above, at);
    case ShapeCode::a8:
        return averageLevel<std::uint8_t, 0xFF, 0>(pixels, above, at);
    case ShapeCode::p4:
    case ShapeCode::p8:
        return reduceIndexedLevel(shape, level, above, at);
    default:
        return;
    }
}

} // namespace

void SHAPE_updateMips(SHAPE& shape)
{
    // Level 2 reads level 1 after it has been recomputed, so a change to the top level reaches all
    // the others.
    for (int level = 1; !shape.packed && !shape.swizzled && level <= int(shape.mips); ++level)
        updateLevel(shape, level);
}

// Unlisted trailing masks are 0 and add nothing to a mean. Except for a8r8g8b8, reduce takes a
// format with masks to have 16-bit pixels, so a wider one added here needs its own branch there.
ShapeChannels SHAPE_getChannels(ShapeCode code)
{
    switch (code)
    {
    case ShapeCode::a1r5g5b5:
        return {0x8000, 0x7C00, 0x03E0, 0x001F};
    case ShapeCode::r5g6b5:
        return {0xF800, 0x07E0, 0x001F};
    case ShapeCode::a4r4g4b4:
        return {0xF000, 0x0F00, 0x00F0, 0x000F};
    case ShapeCode::a8l8:
        return {0xFF00, 0x00FF};
    case ShapeCode::a8r8g8b8:
        return {0xFF000000, 0xFF0000, 0xFF00, 0xFF};
    default:
        return {};
    }
}

OwnedShape SHAPE_halfSize(const SHAPE& shape)
{
    return inRows(shape, halve);
}

OwnedShape SHAPE_buildMips(const SHAPE& shape, int levels)
{
    return inRows(shape, [&](const SHAPE& linear) { return buildLevels(linear, levels); });
}

OwnedShape SHAPE_makeMips(const SHAPE& shape)
{
    // This count follows the longer side; buildLevels lowers it to what the shorter side allows.
    return SHAPE_buildMips(shape, SHAPE_getMostMips(shape.width, shape.height));
}
