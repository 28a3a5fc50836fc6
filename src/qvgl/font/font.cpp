/*
 * Sends text through one layout routine, either to the back end's glyph hook or to a function that
 * gathers a bounding box. Printing calls the begin hook before the glyphs and the end hook after
 * them, while measuring uses no hooks and so works on a font that is not prepared.
 */
#include "qvgl/font/font.h"

#include "qvgl/font/layout.h"

static FontHooks s_hooks;

static void callIfSet(void (*hook)(Font&), Font& font)
{
    if (hook)
        hook(font);
}

template<class Text>
static void FONT_drawText(Font& font, float x, float y, Text text)
{
    callIfSet(s_hooks.begin, font);
    FONT_layOut(font, x, y, text, s_hooks.drawGlyph);
    callIfSet(s_hooks.end, font);
}

template<class Text>
static FontExtent FONT_measure(const Font& font, Text text)
{
    constexpr float kFar = std::numeric_limits<float>::infinity();
    float left = kFar, top = kFar, right = -kFar, bottom = -kFar;
    FONT_layOut(font, 0, 0, text,
                [&](const FontGlyph& glyph, float x, float y)
                {
                    // Computes the same edges as the glyph renderer, so the box fits the drawn
                    // text. With scaleX 2, offsetX 1 and width 8, a glyph at pen position 0 spans
                    // 2 to 18.
                    x += float(glyph.offsetX) * font.scaleX;
                    y += float(glyph.offsetY) * font.scaleY;
                    left = std::min(left, x);
                    top = std::min(top, y);
                    right = std::max(right, x + float(glyph.width) * font.scaleX);
                    bottom = std::max(bottom, y + float(glyph.height) * font.scaleY);
                });
    // left stays infinite only if no glyph was laid out.
    return left == kFar ? FontExtent() : FontExtent{left, top, right - left, bottom - top};
}

void FONT_setHooks(const FontHooks& hooks)
{
    s_hooks = hooks;
}

Font& FONT_prepare(Font& font)
{
    callIfSet(s_hooks.prepare, font);
    return font;
}

void FONT_release(Font& font)
{
    callIfSet(s_hooks.release, font);
}

void FONT_print(Font& font, float x, float y, std::string_view text)
{
    FONT_drawText(font, x, y, text);
}

void FONT_printWide(Font& font, float x, float y, std::u16string_view text)
{
    FONT_drawText(font, x, y, text);
}

FontExtent FONT_measureText(const Font& font, std::string_view text)
{
    return FONT_measure(font, text);
}

FontExtent FONT_measureTextWide(const Font& font, std::u16string_view text)
{
    return FONT_measure(font, text);
}
