#include "qvgl/font/layout.h"

#include "system/byte_order.h"

// Needs glyphs sorted by ascending code; the search keeps a half-open range.
const FontGlyph* FONT_searchGlyph(const Font& font, std::uint32_t code)
{
    for (std::size_t first = 0, end = font.glyphCount; first < end;)
    {
        const std::size_t middle = (first + end) / 2;
        const FontGlyph& glyph = font.glyph(middle);
        if (glyph.code == code)
            return &glyph;
        if (glyph.code < code)
            first = middle + 1;
        else
            end = middle;
    }
    return nullptr;
}

const FontGlyph* FONT_findStandIn(const Font& font, std::uint32_t code)
{
    constexpr std::uint32_t kCase = 32, kTimesSign = 215, kLastResort = 127;
    // Letter cases differ by 32, so 'a' (97) becomes 'A' (65). The multiplication sign shares that
    // pattern but is no letter.
    const std::uint32_t capital = code & ~kCase;
    const bool isLetter =
        (capital >= 'A' && capital <= 'Z') || (capital >= 192 && capital <= 222 && capital != kTimesSign);
    const FontGlyph* other = isLetter ? FONT_findGlyph(font, code ^ kCase) : nullptr;
    return other ? other : FONT_findGlyph(font, kLastResort);
}

std::span<const FontKernPair> FONT_getPairs(const Font& font, const FontGlyph& glyph)
{
    if (!glyph.kerning)
        return {};
    const auto* pairs = font.at<FontKernPair>(font.kerning + sizeof(std::uint32_t));
    if (font.hasLongGlyphs())
        return {pairs + reinterpret_cast<const LongFontGlyph&>(glyph).firstPair, glyph.kerning};
    return {pairs, BYTES_readLittle<std::uint32_t>(font.at<std::byte>(font.kerning))};
}

int FONT_getKerning(const Font& font, const FontGlyph& glyph, std::uint32_t previous)
{
    // A long glyph's run already belongs to it, so only short fonts compare the current code.
    for (const FontKernPair& pair : FONT_getPairs(font, glyph))
        if (pair.previous == previous && (font.hasLongGlyphs() || pair.current == std::uint8_t(glyph.code)))
            return pair.adjustment;
    return 0;
}
