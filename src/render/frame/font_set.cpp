/*
 * Holds registered typefaces and renders their text into coverage shapes on the CPU. The first
 * registration puts FEFONT_renderText into the text hook and keeps the renderer that was there,
 * which still draws texts whose font cannot be opened here. Each font caches a SizedFont per size
 * and fitting, and each SizedFont caches its glyphs, so a repeated text only needs measuring and
 * stamping.
 */
#include "render/frame/font_set.h"

#include "system/print.h"

namespace
{

struct RegisteredFont
{
    std::span<const std::byte> file; // empty in a free slot
    std::string fullName;
    std::map<std::pair<int, Typeface::Fitting>, SizedFont> bySize;
};
std::array<RegisteredFont, 16> s_fontSet; // a font's handle is its index + 1
decltype(ShapeTextHooks::renderText) s_builtInRenderer = nullptr;

void stampGlyph(SHAPE& coverage, const Typeface::Glyph& glyph, int left, int top)
{
    // Pixels with any coverage are drawn at least half opaque, so the faint rim of a glyph must be removed.
    constexpr int kRim = 100;
    // The loops cover only the part of the glyph inside the shape: with `left` at -3 they start at
    // column 3. Pixels at or below the rim are skipped, not cleared, so a glyph's blank parts do
    // not erase its neighbour.
    for (int y = std::max(-top, 0); y < std::min(glyph.height, coverage.height - top); ++y)
        for (int x = std::max(-left, 0); x < std::min(glyph.width, coverage.width - left); ++x)
            if (const int covered = glyph.coverage[y * glyph.width + x] - kRim; covered > 0)
                *SHAPE_getPixelAddress(coverage, left + x, top + y, 0) = std::byte(covered);
}

} // namespace

int FEFONT_register(std::span<const std::byte> file, std::string_view source)
{
    constexpr int kAnySize = 16;
    const auto slot =
        std::ranges::find_if(s_fontSet, [](const RegisteredFont& font) { return font.file.empty(); });
    // This opening only checks the bytes and yields the name; the sizes for drawing are opened by
    // FEFONT_getSized.
    const auto typeface = Typeface::open(file, kAnySize);
    if (!typeface || slot == s_fontSet.end())
    {
        PRINT_message("FEFONT_register - %.*s %s\n", int(source.size()), source.data(),
                      typeface ? "is one font too many" : "is missing or damaged");
        return 0;
    }
    *slot = {file, typeface->fullName()};
    // Done once only: a second exchange would store FEFONT_renderText as its own fallback, and it
    // would call itself without end.
    if (!s_builtInRenderer)
        s_builtInRenderer = std::exchange(gShapeTextHooks.renderText, FEFONT_renderText);
    return int(slot - s_fontSet.begin()) + 1;
}

// Takes only 0 or a handle from FEFONT_register. The glyphs go with the slot, and a later font may
// get the same handle.
void FEFONT_unregister(int font)
{
    if (font != 0)
        s_fontSet[font - 1] = {};
}

int FEFONT_find(std::string_view fullName)
{
    const auto found = std::ranges::find(s_fontSet, fullName, &RegisteredFont::fullName);
    // Free slots have an empty name, so a search for an empty name could end at one; the file
    // check turns that into 0.
    return found == s_fontSet.end() || found->file.empty() ? 0 : int(found - s_fontSet.begin()) + 1;
}

const Typeface::Glyph& SizedFont::glyph(char32_t character)
{
    // References into an unordered_map survive later insertions, so FEFONT_renderText can hold
    // glyphs while it asks for more.
    const auto [entry, isNew] = m_glyphs.try_emplace(character);
    if (isNew)
        entry->second = m_typeface->draw(character, m_fitting);
    return entry->second;
}

SizedFont* FEFONT_getSized(int font, int pixelSize, Typeface::Fitting fitting)
{
    // More than the menus use at one size of the picture. When that has changed, the old glyphs go.
    constexpr std::size_t kMostSizes = 32;
    // For handle 0 the subtraction gives -1, which wraps to a huge unsigned value, so one
    // comparison rejects both ends.
    if (std::size_t(font - 1) >= s_fontSet.size())
        return nullptr;
    RegisteredFont& registered = s_fontSet[font - 1];
    const std::pair key(pixelSize, fitting);
    if (const auto found = registered.bySize.find(key); found != registered.bySize.end())
        return &found->second;
    // The 33rd size drops all 32 before it, and with them every SizedFont handed out for this
    // font.
    if (registered.bySize.size() == kMostSizes)
        registered.bySize.clear();
    auto typeface = Typeface::open(registered.file, pixelSize);
    return typeface ? &registered.bySize.try_emplace(key, std::move(typeface), fitting).first->second
                    : nullptr;
}

ShapeTextSize FEFONT_renderText(SHAPE& coverage, const ShapeText& text)
{
    constexpr int kMargin = 2;
    SizedFont* const sized = FEFONT_getSized(text.font, text.size, Typeface::Fitting::stems);
    if (!sized)
        return s_builtInRenderer(coverage, text);

    // The glyphs are placed first and stamped afterwards, because the baseline depends on the
    // tallest glyph of the whole line.
    std::vector<std::pair<const Typeface::Glyph*, int>> line;
    int pen = 0, right = 0, ascent = 0, descent = 0;
    for (const char16_t character : text.text)
    {
        const Typeface::Glyph& glyph = sized->glyph(character);
        // Starts the ink of the first glyph at 0. With left 2 and advance 11, the pen goes from -2
        // to 9, and a next glyph with left 1 lands at 10.
        if (line.empty())
            pen = -glyph.left;
        const int x = pen + glyph.left;
        pen += glyph.advance;
        right = std::max(right, x + glyph.width);
        ascent = std::max(ascent, glyph.top);
        descent = std::max(descent, glyph.height - glyph.top);
        line.emplace_back(&glyph, x);
    }
    for (const auto& [glyph, x] : line)
        stampGlyph(coverage, *glyph, text.x + kMargin + x, text.y + kMargin + ascent - glyph->top);
    // The size is that of the whole text, even where stamping was clipped. An empty text gives 4
    // by 4.
    return {right + 2 * kMargin, ascent + descent + 2 * kMargin};
}
