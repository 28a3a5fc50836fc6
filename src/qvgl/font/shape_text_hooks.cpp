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

} // namespace

ShapeTextHooks gShapeTextHooks = {renderText, SHAPE_updateMips};
