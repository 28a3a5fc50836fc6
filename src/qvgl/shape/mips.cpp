#include "qvgl/shape/mips.h"

#include "qvgl/shape/attachments.h"
#include "qvgl/shape/swizzle.h"
#include "system/byte_order.h"
#include "system/memory.h"

namespace
{

template<class Word>
void average(SHAPE& half, const SHAPE& source, const ShapeChannels& channels)
{
    const auto pitch = std::size_t(SHAPE_getPitch(source));
    std::byte* to = SHAPE_getPixels(half);
    for (int y = 0; y < half.height; ++y)
    {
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

void pick(SHAPE& half, const SHAPE& source)
{
    MEM_clear(SHAPE_getPixels(half), SHAPE_getPixelDataSize(half));
    for (int y = 0; y < half.height; ++y)
        for (int x = 0; x < half.width; ++x)
            SHAPE_setPixel(half, x, y, 0, SHAPE_getPixel(source, 2 * x, 2 * y, 0));
}

// False for a format that cannot be.
bool reduce(SHAPE& half, const SHAPE& source)
{
    using enum ShapeCode;
    const ShapeCode code = source.code;
    const ShapeChannels channels = SHAPE_getChannels(code);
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

OwnedShape halve(const SHAPE& source)
{
    const int shortest = source.mips ? 1 : 0;
    SHAPE head = source;
    head.width = std::int16_t(std::max(head.width / 2, shortest));
    head.height = std::int16_t(std::max(head.height / 2, shortest));
    head.mips = source.mips ? source.mips - 1 : 0;
    OwnedShape half = SHAPE_derive("halfsized", head, source);
    if (half && source.mips)
        MEM_copy(SHAPE_getPixels(*half), SHAPE_getPixelAddress(source, 0, 0, 1),
                 SHAPE_getPixelDataSize(head));
    else if (half && !reduce(*half, source))
        return nullptr;
    return half;
}

OwnedShape buildLevels(const SHAPE& source, int levels)
{
    const int shorter = std::min<int>(source.width, source.height);
    SHAPE head = source;
    head.mips = std::uint32_t(std::clamp(levels, 0, SHAPE_getMostMips(shorter, shorter)));
    OwnedShape made = SHAPE_derive("mipped", head, source), half;
    for (int level = 0; made && level <= int(head.mips); ++level)
    {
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
    return made && shape.swizzled ? SHAPE_swizzle(*made) : std::move(made);
}

} // namespace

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
    return SHAPE_buildMips(shape, SHAPE_getMostMips(shape.width, shape.height));
}
