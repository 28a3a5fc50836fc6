// From DXT blocks to pixels of 32 bits.

#include "qvgl/shape/dxt.h"
#include "qvgl/shape/pixels.h"
#include "system/byte_order.h"

namespace
{

using Block = std::array<std::uint32_t, 16>;

// The lowest of the colours that an end stands for.
std::uint32_t floorOf(std::uint32_t end)
{
    return Pixel::of(0, end >> 11 << 3, (end >> 5 & 63) << 2, (end & 31) << 3);
}

// So many eighths of the first colour, the rest of the second.
std::uint32_t mix(std::uint32_t first, std::uint32_t second, std::uint32_t eighths)
{
    const auto channel = [&](int shift)
    { return ((first >> shift & 255) * eighths + (second >> shift & 255) * (8 - eighths)) / 8; };
    return Pixel::of(255, channel(16), channel(8), channel(0));
}

Block decodeColours(const std::byte* data)
{
    // A 5-bit channel stands for 8 neighbouring values and a 6-bit one for 4, so adding 4 or 2
    // moves from the lowest to the middle one. The low bits are 0 before, so nothing carries into
    // the next channel.
    constexpr std::uint32_t kMiddle = Pixel::of(255, 4, 2, 4);
    DxtColours block;
    std::memcpy(&block, data, sizeof block);
    const std::uint32_t first = floorOf(block.ends[0]), second = floorOf(block.ends[1]);
    // These are the colours for a block with the smaller end first: the ends, their half-way mix
    // and a transparent entry.
    std::uint32_t colours[4] = {first + kMiddle, second + kMiddle, mix(first, second, 4), 0};
    // Equal ends also get four opaque colours. Reds of 252 and 4 give (252 * 5 + 4 * 3) / 8 = 159
    // and (252 * 3 + 4 * 5) / 8 = 97.
    if (block.ends[0] >= block.ends[1])
    {
        colours[2] = mix(colours[0], colours[1], 5);
        colours[3] = mix(colours[0], colours[1], 3);
    }
    Block pixels;
    for (std::size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = colours[block.places >> 2 * i & 3];
    return pixels;
}

void decodeAlpha(Block& pixels, const std::byte* data, ShapeCode code)
{
    const auto bits = BYTES_readLittle<std::uint64_t>(data);
    const auto alphas = DXT_alphasBetween(int(data[0]), int(data[1]));
    for (std::size_t i = 0; i < pixels.size(); ++i)
    {
        // Times 17, four bits span the full range, as 15 * 17 = 255. In the other case, 3-bit
        // indices follow the two end bytes, hence the 16.
        const auto alpha = code == ShapeCode::dxt3 ? std::uint32_t(bits >> 4 * i & 15) * 17
                                                   : alphas[bits >> (16 + 3 * i) & 7];
        pixels[i] = Pixel::to888(pixels[i]) | alpha << 24;
    }
}

bool DXT_isOpaque(std::span<const std::byte> blocks, ShapeCode code)
{
    const std::uint64_t full = code == ShapeCode::dxt3 ? ~std::uint64_t(0) : 0xFFFF;
    for (std::size_t at = 0; at < blocks.size(); at += 16)
        if ((BYTES_readLittle<std::uint64_t>(&blocks[at]) & full) != full)
            return false;
    return true;
}

} // namespace

std::array<std::uint8_t, 8> DXT_alphasBetween(int first, int second)
{
    std::array<std::uint8_t, 8> alphas = {std::uint8_t(first), std::uint8_t(second), 0, 0, 0, 0, 0, 255};
    const int steps = first > second ? 7 : 5;
    // For 255 and 0 there are 7 steps, and entry 2 is (6 * 255 + 3) / 7 = 219. With 5 steps, the
    // last two entries keep their 0 and 255 from above.
    for (int i = 1; i < steps; ++i)
        alphas[std::size_t(i) + 1] = std::uint8_t(((steps - i) * first + i * second + steps / 2) / steps);
    return alphas;
}

void DXT_decodeLevel(SHAPE& destination, const SHAPE& source, int level)
{
    const ShapeLevel from = SHAPE_getLevel(source, level), to = SHAPE_getLevel(destination, level);
    const std::size_t alphaSize = source.code == ShapeCode::dxt1 ? 0 : 8;
    // DXT1 skips decodeAlpha too, since its transparency comes from the colour table.
    const bool hasAlpha =
        alphaSize && !DXT_isOpaque({SHAPE_getPixels(source) + from.offset, from.size}, source.code);
    for (int top = 0; top < to.height; top += 4)
        for (int left = 0; left < to.width; left += 4)
        {
            // A destination rounded up to whole blocks can reach beyond the source level; the last
            // block is then repeated.
            const std::byte* block = SHAPE_getPixelAddress(source, std::min(left, from.width - 1),
                                                           std::min(top, from.height - 1), level);
            Block pixels = decodeColours(block + alphaSize);
            if (hasAlpha)
                decodeAlpha(pixels, block, source.code);
            std::byte* row = SHAPE_getPixelAddress(destination, left, top, level);
            for (int y = 0; y < std::min(to.height - top, 4); ++y, row += to.pitch)
                std::memcpy(row, &pixels[std::size_t(y) * 4], std::size_t(std::min(to.width - left, 4)) * 4);
        }
}
