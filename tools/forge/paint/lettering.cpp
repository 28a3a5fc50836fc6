/*
 * Draws a line of text once into a large grid of samples and then answers how much ink lies around
 * a given point. Points are measured in ems from the start of the baseline, so the caller can
 * place and turn the text freely. The constructor does all the work with the typeface; bounds()
 * and coverage() only read its results.
 */
#include "forge/paint/lettering.h"

#include "forge/forge.h"
#include "platform/typeface.h"
#include "system/text.h"

namespace Forge
{

Lettering::Lettering(std::span<const std::byte> typefaceFile, std::string_view utf8, double pixelsPerEm)
{
    // The glyphs are drawn larger than they will be painted, which smooths them and hides their hinting.
    constexpr int kOversampling = 4, kLargestEm = 1024;
    const int em = int(std::clamp<double>(pixelsPerEm * kOversampling, kOversampling, kLargestEm));
    const std::unique_ptr<Typeface> face = Typeface::open(typefaceFile, em);
    if (!face)
        throw Error("the typeface is no TrueType font");
    m_em = em;
    // At 20 pixels an em is drawn with 80 samples, 4 to a pixel. At 300 the limit of 1024 leaves
    // about 3.4, rounded to 3, and very large text gets 1.
    m_samplesPerPixel = std::clamp(int(std::lround(em / pixelsPerEm)), 1, kOversampling);

    std::vector<std::pair<int, Typeface::Glyph>> glyphs;
    char32_t previous = 0;
    while (const char32_t character = System::utf8Decode(utf8))
    {
        if (!face->has(character))
            throw Error("the typeface lacks a character of this text");
        m_advance += previous ? face->kerning(previous, character) : 0;
        // Only the pen's place is rounded, not the running advance, so rounding errors don't add
        // up along the text.
        glyphs.emplace_back(int(std::lround(m_advance)), face->draw(character));
        m_advance += glyphs.back().second.advance;
        previous = character;
    }

    // Accents, descenders and slanted letters reach beyond the em square.
    m_origin = {double(em / 2), double(em * 3 / 2)};
    m_width = int(m_advance) + em;
    m_height = 2 * em;
    m_samples.resize(std::size_t(m_width) * m_height);
    for (const auto& [pen, glyph] : glyphs)
        for (int y = 0; y < glyph.height; ++y)
            for (int x = 0; x < glyph.width; ++x)
            {
                const int column = int(m_origin.x) + pen + glyph.left + x,
                          row = int(m_origin.y) - glyph.top + y;
                if (column < 0 || column >= m_width || row < 0 || row >= m_height)
                    continue;
                std::uint8_t& sample = m_samples[std::size_t(row) * m_width + column];
                // Where neighbouring glyphs overlap, the stronger sample wins; a sum could
                // overflow the byte.
                sample = std::max(sample, glyph.coverage[y * glyph.width + x]);
            }
}

Outline Lettering::bounds() const
{
    const double left = -m_origin.x / m_em, top = -m_origin.y / m_em;
    const double right = left + m_width / m_em, bottom = top + m_height / m_em;
    return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

float Lettering::coverage(CanvasPoint point) const
{
    const int side = m_samplesPerPixel;
    // The square of samples that makes up one pixel, centred on the point.
    const int left = int(std::lround(m_origin.x + point.x * m_em - side / 2.0));
    const int top = int(std::lround(m_origin.y + point.y * m_em - side / 2.0));
    int sum = 0;
    for (int y = std::max(top, 0); y < std::min(top + side, m_height); ++y)
        for (int x = std::max(left, 0); x < std::min(left + side, m_width); ++x)
            sum += m_samples[std::size_t(y) * m_width + x];
    // Divides by the full square even where it was cut at the edge, so that samples outside count
    // as empty.
    return float(sum) / float(255 * side * side);
}

} // namespace Forge
