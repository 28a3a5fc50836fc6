/*
 * Keeps one current target with a clip rectangle and copies shapes into it, picking one source
 * pixel for each target pixel. SHAPE_blitScaled brings the source into the target's format, lets
 * stretch list the source columns and rows separately, and hands both lists to a copy routine
 * chosen by pixel size. The target is shared by all callers and not owned, so its shape must live
 * until the target is cleared or replaced.
 */
#include "qvgl/shape/blit.h"

#include "qvgl/shape/convert.h"

namespace
{

DrawTarget s_target;

// For one axis: the first pixel of the target that is drawn, and for each pixel from there on the source
// pixel that it shows.
struct Stretch
{
    int first;
    std::vector<int> sources;
};

Stretch stretch(int sourceSize, int at, int size, int clipBegin, int clipEnd)
{
    constexpr std::int64_t kOne = 1 << 16;
    Stretch made = {std::max(at, clipBegin), {}};
    const std::int64_t end = std::min<std::int64_t>(clipEnd, at + std::abs(std::int64_t(size)));
    // Positions are in 65536ths of a source pixel, and half a step is added to hit the middle.
    // Shrinking 4 pixels to 2 gives step 131072 and start 65536, hence sources 1 and 3; a size of
    // -2 starts at 196608 and gives 3 and 1.
    const std::int64_t step = sourceSize * kOne / size, start = step / 2 + (size < 0 ? sourceSize * kOne : 0);
    // Counting from `at`, not from the clip edge, keeps a clipped picture in place. The limit is
    // needed when 1 pixel is mirrored to -1000000: step 0 and start 65536 would give source 1.
    for (std::int64_t i = made.first; i < end; ++i)
        made.sources.push_back(std::min(int((start + (i - at) * step) / kOne), sourceSize - 1));
    return made;
}

template<std::size_t kBytes>
void copyRows(SHAPE& target, const SHAPE& source, const Stretch& columns, const Stretch& rows)
{
    int y = rows.first;
    for (const int row : rows.sources)
    {
        const std::byte* from = SHAPE_getPixelAddress(source, 0, row, 0);
        std::byte* to = SHAPE_getPixelAddress(target, columns.first, y++, 0);
        for (const int column : columns.sources)
            std::memcpy(std::exchange(to, to + kBytes), from + std::size_t(column) * kBytes, kBytes);
    }
}

// For targets whose rows are not whole pixels, byte after byte.
void copyPixels(SHAPE& target, const SHAPE& source, const Stretch& columns, const Stretch& rows)
{
    for (std::size_t y = 0; y < rows.sources.size(); ++y)
        for (std::size_t x = 0; x < columns.sources.size(); ++x)
            SHAPE_setPixel(target, columns.first + int(x), rows.first + int(y), 0,
                           SHAPE_getPixel(source, columns.sources[x], rows.sources[y], 0));
}

} // namespace

void FONT_setTarget(SHAPE* shape)
{
    s_target = shape ? DrawTarget{shape, 0, 0, shape->width, shape->height} : DrawTarget();
}

void FONT_clearTarget()
{
    s_target = {};
}

DrawTarget FONT_saveTarget()
{
    return s_target;
}

void FONT_restoreTarget(const DrawTarget& saved)
{
    s_target = saved;
}

void SHAPE_blitScaled(const SHAPE& shape, int x, int y, int width, int height)
{
    SHAPE* const target = s_target.shape;
    if (!target || !width || !height || target->packed || SHAPE_isDxt(target->code))
        return;
    OwnedShape converted;
    if (shape.code != target->code || shape.packed || shape.swizzled)
        if (!(converted = SHAPE_converttype(&shape, target->code, ShapeSwizzle::never, ShapeMips::none)))
            return;
    const SHAPE& source = converted ? *converted : shape;
    const Stretch columns = stretch(source.width, x, width, s_target.clipLeft, s_target.clipRight);
    const Stretch rows = stretch(source.height, y, height, s_target.clipTop, s_target.clipBottom);
    // Without columns, the first one may lie outside the target, so no address may be computed
    // from it.
    if (columns.sources.empty())
        return;
    static constexpr std::array kCopies = {copyPixels, copyRows<1>, copyRows<2>, copyRows<3>, copyRows<4>};
    const int bits = SHAPE_getStorageBits(target->code);
    // Entry 0 goes pixel by pixel; otherwise the index is the pixel's size in bytes.
    kCopies[target->swizzled || bits % 8 ? 0 : std::size_t(bits / 8)](*target, source, columns, rows);
}

void SHAPE_blit(const SHAPE& shape, int width, int height)
{
    SHAPE_blitScaled(shape, shape.x, shape.y, width, height);
}
