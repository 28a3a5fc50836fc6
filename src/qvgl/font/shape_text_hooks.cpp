// How text gets into shapes while nobody has set other hooks: with the match's built-in font.

#include "qvgl/font/font_file.h"
#include "qvgl/font/layout.h"
#include "qvgl/font/shape_text.h"
#include "qvgl/shape/convert.h"
#include "qvgl/shape/mips.h"

namespace
{

// Of the glyph between its texels, whose middles lie at whole numbers.
float alphaAt(const SHAPE& picture, const FontGlyph& glyph, float x, float y)
{
    const auto texel = [&](int column, int row)
    {
        const bool inside = column >= 0 && column < glyph.width && row >= 0 && row < glyph.height;
        return inside ? float(SHAPE_getPixel(picture, glyph.x + column, glyph.y + row, 0) >> 24) : 0;
    };
    const float left = std::floor(x), top = std::floor(y);
    const auto inRow = [&](int row)
    { return std::lerp(texel(int(left), row), texel(int(left) + 1, row), x - left); };
    return std::lerp(inRow(int(top)), inRow(int(top) + 1), y - top);
}

void stamp(SHAPE& coverage, const SHAPE& picture, const FontGlyph& glyph, float left, float top, float scale)
{
    // Any coverage at all is drawn half opaque, so the faint rim of a stretched glyph must go.
    constexpr float kRim = 96;
    for (int y = int(std::floor(top)); float(y) < top + float(glyph.height) * scale; ++y)
        for (int x = int(std::floor(left)); float(x) < left + float(glyph.width) * scale; ++x)
        {
            const float alpha = alphaAt(picture, glyph, (float(x) + 0.5f - left) / scale - 0.5f,
                                        (float(y) + 0.5f - top) / scale - 0.5f);
            const auto covered = std::uint32_t(std::max(alpha - kRim, 0.0f) * 255 / (255 - kRim));
            SHAPE_setPixel(coverage, x, y, 0, std::max(covered, SHAPE_getPixel(coverage, x, y, 0)));
        }
}

ShapeTextSize renderText(SHAPE& coverage, const ShapeText& text)
{
    Font& font = FONT_getMatchFont();
    const OwnedShape picture = SHAPE_convert(&font.picture(), ShapeCode::a8r8g8b8);
    if (!picture)
        return {0, 0};
    const float scale = float(text.size) / float(font.ascent + font.descent);
    // Others draw with this font too, at their own scale.
    const float scaleX = std::exchange(font.scaleX, scale), scaleY = std::exchange(font.scaleY, scale);
    const FontExtent extent = FONT_measureTextWide(font, text.text);
    FONT_layOut(font, float(text.x) - extent.left, float(text.y) - extent.top, text.text,
                [&](const FontGlyph& glyph, float x, float y)
                {
                    stamp(coverage, *picture, glyph, x + float(glyph.offsetX) * scale,
                          y + float(glyph.offsetY) * scale, scale);
                });
    font.scaleX = scaleX;
    font.scaleY = scaleY;
    return {int(std::ceil(extent.width)), int(std::ceil(extent.height))};
}

// Of the four pixels above this one; of two where that level is a single row or column.
std::uint32_t meanAbove(const SHAPE& shape, int x, int y, int level, const ShapeChannels& channels)
{
    const ShapeLevel above = SHAPE_getLevel(shape, level - 1);
    std::array<std::uint64_t, 4> pixels;
    for (int i = 0; i < 4; ++i)
        pixels[std::size_t(i)] = SHAPE_getPixel(shape, std::min(2 * x + i % 2, above.width - 1),
                                                std::min(2 * y + i / 2, above.height - 1), level - 1);
    std::uint32_t mean = 0;
    for (const std::uint32_t channel : channels)
    {
        std::uint64_t sum = 0;
        for (const std::uint64_t pixel : pixels)
            sum += pixel & channel;
        mean |= std::uint32_t(sum / 4) & channel;
    }
    return mean;
}

void generateMips(SHAPE& shape)
{
    const bool isCoverage = shape.code == ShapeCode::a8 || shape.code == ShapeCode::p4;
    const ShapeChannels channels = isCoverage ? ShapeChannels{0xFF} : SHAPE_getChannels(shape.code);
    for (int level = 1; channels[0] && level <= int(shape.mips); ++level)
    {
        const ShapeLevel at = SHAPE_getLevel(shape, level);
        for (int y = 0; y < at.height; ++y)
            for (int x = 0; x < at.width; ++x)
                SHAPE_setPixel(shape, x, y, level, meanAbove(shape, x, y, level, channels));
    }
}

} // namespace

ShapeTextHooks gShapeTextHooks = {renderText, generateMips};
