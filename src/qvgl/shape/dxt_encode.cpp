// From pixels of 32 bits to DXT blocks: every pair of a block's own colours is tried as its two ends.

#include "qvgl/shape/dxt.h"
#include "qvgl/shape/pixels.h"
#include "system/byte_order.h"

namespace
{

using Rgb = std::array<int, 3>; // of 5, 6 and 5 bits

// It is one more than the largest 16-bit colour, so any comparison puts it last. searchEnds and
// DXT_encodeBlock rely on that.
constexpr std::uint32_t kClear = 0x10000; // marks a transparent pixel, in place of a colour
constexpr std::uint32_t kClearPlace = 3;

Rgb rgbOf(std::uint32_t colour)
{
    return {int(colour >> 11 & 31), int(colour >> 5 & 63), int(colour & 31)};
}

// The different colours of a block, as they first appear.
struct Colours
{
    struct Use
    {
        std::uint32_t colour; // r5g6b5 or kClear
        int count;
        std::uint32_t pixels; // a 1 in the two bits of each
    };
    void add(std::uint32_t colour, int pixel)
    {
        // A colour not found yields the index just past the used entries, which then grow by one.
        // Sixteen entries suffice for 16 pixels.
        const auto same = std::size_t(std::ranges::find(all(), colour, &Use::colour) - all().begin());
        size = std::max(size, same + 1);
        // Pixel 3 sets bit 6. Multiplying such a mask by a place from 0 to 3 writes the place into
        // all its pixels at once, without touching their neighbours.
        uses[same] = {colour, uses[same].count + 1, uses[same].pixels | 1u << 2 * pixel};
        hasClear |= colour == kClear;
    }
    std::span<const Use> all() const { return {uses.data(), size}; }

    std::array<Use, 16> uses = {};
    std::size_t size = 0;
    bool hasClear = false;
};

// Two ends, and the colours between them by their places.
using Line = std::array<Rgb, 4>;

Line lineBetween(std::uint32_t first, std::uint32_t second, bool hasClear)
{
    Line line = {rgbOf(first), rgbOf(second)};
    for (std::size_t i = 0; i < 3; ++i)
    {
        const int a = line[0][i], b = line[1][i];
        // The factors are 2/3 and 1/3 in units of 1/131072: 31 and 0 give 20 at place 2 and 10 at
        // place 3. With a transparent pixel, place 2 is the half-way colour, and DXT_nearestOf3
        // ignores place 3.
        line[2][i] = hasClear ? (a + b) / 2 : (87380 * a + 43690 * b + 21845) >> 17;
        line[3][i] = (43690 * a + 87380 * b + 21845) >> 17;
    }
    return line;
}

int distance(const Rgb& a, const Rgb& b)
{
    return std::abs(a[0] - b[0]) + std::abs(a[1] - b[1]) + std::abs(a[2] - b[2]);
}

std::uint32_t DXT_nearestOf3(const Line& line, const Rgb& colour)
{
    const int first = distance(colour, line[0]), second = distance(colour, line[1]);
    return distance(colour, line[2]) < std::min(first, second) ? 2 : second < first ? 1 : 0;
}

// Compares the colour with those on the line, from the first end on, and stops when the distance grows.
std::uint32_t DXT_nearestOf4(const Line& line, const Rgb& colour)
{
    const auto to = [&](std::size_t place) { return distance(colour, line[place]); };
    // Along the line, the places run 0, 2, 3, 1. If they hold 0, 10, 20 and 30 in one channel, a
    // colour of 17 is 7 from place 2, 3 from place 3 and 13 from place 1, so the result is 3.
    return to(2) >= to(0) ? 0 : to(2) < to(3) ? 2 : to(3) < to(1) ? 3 : 1;
}

struct Fit
{
    DxtColours block = {};
    int error = std::numeric_limits<int>::max();
};

int DXT_blockError(const Rgb& a, const Rgb& b)
{
    // The factors bring 5 and 6 bits to the scale of 8. The sum over a block stays below 3
    // million, so an int can hold it.
    const int red = 8 * (a[0] - b[0]), green = 4 * (a[1] - b[1]), blue = 8 * (a[2] - b[2]);
    return red * red + green * green + blue * blue;
}

// Neither end may be kClear, as it would be cut to 16 bits. The caller must also order the ends,
// because their order selects the decoder's colours. Transparent pixels add no error.
Fit fit(const Colours& colours, std::uint32_t first, std::uint32_t second)
{
    const Line line = lineBetween(first, second, colours.hasClear);
    Fit made = {{{std::uint16_t(first), std::uint16_t(second)}, 0}, 0};
    for (const Colours::Use& use : colours.all())
    {
        std::uint32_t place = kClearPlace;
        if (use.colour != kClear)
        {
            const Rgb colour = rgbOf(use.colour);
            place = colours.hasClear ? DXT_nearestOf3(line, colour) : DXT_nearestOf4(line, colour);
            made.error += use.count * DXT_blockError(colour, line[place]);
        }
        made.block.places |= use.pixels * place;
    }
    return made;
}

int DXT_colourSpread(const Colours& colours)
{
    int spread = 0;
    for (const Colours::Use& use : colours.all())
    {
        const auto [red, green, blue] = rgbOf(use.colour);
        spread += std::abs(8 * red - spread) + 4 * green + 8 * blue;
    }
    return spread;
}

DxtColours searchEnds(const Colours& colours, int quality)
{
    // At quality 100, a block would need more than 16 colours to be noisy, so all pairs are tried,
    // at most 16 * 15 / 2 = 120.
    const bool isNoisy =
        DXT_colourSpread(colours) > quality * 104857 && int(colours.size) > 8 + quality * 8 / 100;
    const int goodEnough = isNoisy ? 20000 - 200 * quality : 0;
    Fit best;
    for (std::size_t i = 0; i < colours.size; ++i)
        for (std::size_t j = i + 1; j < colours.size && best.error >= goodEnough; ++j)
        {
            const auto [low, high] = std::minmax(colours.uses[i].colour, colours.uses[j].colour);
            if (high == kClear)
                continue;
            // The smaller end first allows transparency, the larger first gives four colours. The
            // two differ, since each colour is listed once.
            const Fit tried = colours.hasClear ? fit(colours, low, high) : fit(colours, high, low);
            if (tried.error < best.error)
                best = tried;
        }
    return best.block;
}

DxtColours DXT_encodeBlock(const Colours& colours, int quality)
{
    if (colours.size > 2)
        return searchEnds(colours, quality);
    // With one colour, both names refer to the same entry. If one of two entries is transparent,
    // it is `high`. There must be at least one entry, or the index would wrap around.
    const auto [low, high] = std::minmax(colours.uses[0], colours.uses[colours.size - 1],
                                         [](const auto& a, const auto& b) { return a.colour < b.colour; });
    const auto lowEnd = std::uint16_t(low.colour), highEnd = std::uint16_t(high.colour);
    // An all-transparent block has its smaller end first and place 3 throughout. A lone colour is
    // the first end, at place 0.
    if (colours.size == 1)
        return colours.hasClear ? DxtColours{{0, 0x0821}, ~0u} : DxtColours{{lowEnd, 0}, 0};
    // The mask `low.pixels` puts place 1 at the lower colour's pixels and leaves place 0 at the
    // others.
    if (!colours.hasClear)
        return {{highEnd, lowEnd}, low.pixels};
    // Black can't be the second end: with two equal ends, the block would have no transparent pixels.
    if (lowEnd == 0)
        return {{0, 1}, high.pixels * kClearPlace};
    // Black as the first end is smaller than the other colour, which selects transparency; that
    // colour gets place 1.
    return {{0, lowEnd}, low.pixels | high.pixels * kClearPlace};
}

} // namespace

void DXT_encodeLevel(SHAPE& destination, const SHAPE& source, int level, int quality)
{
    constexpr std::uint32_t kLeastAlpha = 0x60;
    const ShapeLevel from = SHAPE_getLevel(source, level), to = SHAPE_getLevel(destination, level);
    const bool keepsAlpha = destination.code != ShapeCode::dxt1;
    const auto encode = [&](std::byte* block, int left, int top)
    {
        Colours colours;
        std::uint64_t alphas = 0;
        const std::byte* row = SHAPE_getPixelAddress(source, left, top, level);
        // Pixels beyond the source's edge are not added, so they keep place 0 and alpha 0.
        for (int y = 0; y < std::min(from.height - top, 4); ++y, row += from.pitch)
            for (int x = 0; x < std::min(from.width - left, 4); ++x)
            {
                const auto pixel = BYTES_readLittle<std::uint32_t>(row + x * 4);
                const bool clear = !keepsAlpha && pixel >> 24 < kLeastAlpha;
                colours.add(clear ? kClear : Pixel::colourTo565(pixel), y * 4 + x);
                // The upper four bits of alpha are kept, so 0x9F is stored as 9, which decodeAlpha
                // turns into 9 * 17 = 153.
                alphas |= std::uint64_t(pixel >> 28) << 4 * (y * 4 + x);
            }
        if (keepsAlpha)
            BYTES_writeLittle<std::uint64_t>(std::exchange(block, block + 8), alphas);
        const DxtColours encoded = DXT_encodeBlock(colours, quality);
        std::memcpy(block, &encoded, sizeof encoded);
    };
    // Blocks beyond the source are made from its last column or row, so `colours` is not empty, as
    // DXT_encodeBlock requires.
    for (int top = 0; top < to.height; top += 4)
        for (int left = 0; left < to.width; left += 4)
            encode(SHAPE_getPixelAddress(destination, left, top, level), std::min(left, from.width - 1),
                   std::min(top, from.height - 1));
}
