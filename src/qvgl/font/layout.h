// Lays out a text in a bitmap font. Both drawing and measuring use it.
#pragma once

#include "qvgl/font/font.h"

#include <span>

const FontGlyph* FONT_searchGlyph(const Font& font, std::uint32_t code);
inline const FontGlyph* FONT_findGlyph(const Font& font, std::uint32_t code) // null if it is missing
{
    // Most fonts have consecutive codes from the space on, which spares the binary search.
    const std::uint32_t guess = code - ' ';
    return guess < font.glyphCount && font.glyph(guess).code == code ? &font.glyph(guess)
                                                                     : FONT_searchGlyph(font, code);
}
const FontGlyph* FONT_findStandIn(const Font& font, std::uint32_t code); // a fallback glyph, or null
// Returns the kerning pairs to search for this glyph: its own run, or all of the font's.
std::span<const FontKernPair> FONT_getPairs(const Font& font, const FontGlyph& glyph);
int FONT_getKerning(const Font& font, const FontGlyph& glyph, std::uint32_t previous);

inline int FONT_getAdvance(const Font& font, const FontGlyph& glyph)
{
    return font.hasLongGlyphs() ? reinterpret_cast<const LongFontGlyph&>(glyph).advance : glyph.advance;
}

// Calls place(glyph, x, y) with the pen's position for each glyph.
template<class Character, class Place>
void FONT_layOut(const Font& font, float left, float top, std::basic_string_view<Character> text, Place place)
{
    float x = left, y = top;
    std::uint32_t previous = 0;
    for (const Character character : text)
    {
        const std::uint32_t code = std::make_unsigned_t<Character>(character);
        const FontGlyph* glyph = FONT_findGlyph(font, code);
        if (!glyph && code == '\n')
        {
            x = left;
            y += std::trunc(float(font.ascent + font.descent) * font.scaleY);
            previous = 0;
        }
        else if (glyph || (glyph = FONT_findStandIn(font, code)))
        {
            if (glyph->kerning)
                x += float(FONT_getKerning(font, *glyph, previous)) * font.scaleX;
            place(*glyph, x, y);
            x += float(FONT_getAdvance(font, *glyph)) * font.scaleX;
            previous = glyph->code;
        }
    }
}
