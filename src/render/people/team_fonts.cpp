#include "render/people/team_fonts.h"

#include "file/loader.h"
#include "platform/typeface.h"
#include "qvgl/font/shape_text.h"
#include "render/people/appearance.h"

namespace
{

// Text is fitted by trying one size after the other, so the glyphs are kept.
struct SizedFont
{
    std::unique_ptr<Typeface> typeface; // null if the file is no font
    std::map<char16_t, Typeface::Glyph> glyphs;

    const Typeface::Glyph& glyph(char16_t character)
    {
        if (!glyphs.contains(character))
            glyphs[character] = typeface->draw(character);
        return glyphs[character];
    }
};

struct TeamFont
{
    std::span<std::byte> file;
    std::map<int, SizedFont> bySize;
};

struct TeamFonts
{
    std::array<TeamFont, 2> fonts; // a font's handle is its index + 1
    bool shared = false;           // the away side uses the home side's
    decltype(ShapeTextHooks::renderText) otherRenderer = nullptr;
};
TeamFonts s_teamFonts;

struct PlacedGlyph
{
    const Typeface::Glyph& glyph;
    int x;
};

void stampGlyph(SHAPE& coverage, const Typeface::Glyph& glyph, int left, int top)
{
    // Whatever has any coverage is drawn at least half opaque, so the faint rim must go.
    constexpr int kRim = 100;
    for (int y = std::max(-top, 0); y < std::min(glyph.height, coverage.height - top); ++y)
        for (int x = std::max(-left, 0); x < std::min(glyph.width, coverage.width - left); ++x)
            if (const int covered = glyph.coverage[std::size_t(y * glyph.width + x)] - kRim; covered > 0)
                *SHAPE_getPixelAddress(coverage, left + x, top + y, 0) = std::byte(covered);
}

// Stand-in: waits for the menus' font table, with which the fonts will be registered and which will render
// them. The text's box is that of its ink, with a margin that keeps it off the texture's clamped edges.
ShapeTextSize renderTeamText(SHAPE& coverage, const ShapeText& text)
{
    constexpr int kMargin = 2;
    SizedFont* sized = nullptr;
    if (std::size_t(text.font - 1) < s_teamFonts.fonts.size())
    {
        TeamFont& font = s_teamFonts.fonts[std::size_t(text.font - 1)];
        if (!font.bySize.contains(text.size))
            font.bySize[text.size] = {Typeface::open(font.file, text.size)};
        sized = &font.bySize[text.size];
    }
    if (!sized || !sized->typeface)
        return s_teamFonts.otherRenderer(coverage, text);

    std::vector<PlacedGlyph> line;
    int pen = 0, right = 0, ascent = 0, descent = 0;
    for (const char16_t character : text.text)
    {
        const Typeface::Glyph& glyph = sized->glyph(character);
        if (line.empty())
            pen = -glyph.left;
        const int x = pen + glyph.left;
        pen += glyph.advance;
        right = std::max(right, x + glyph.width);
        ascent = std::max(ascent, glyph.top);
        descent = std::max(descent, glyph.height - glyph.top);
        line.push_back({glyph, x});
    }
    for (const auto& [glyph, x] : line)
        stampGlyph(coverage, glyph, text.x + kMargin + x, text.y + kMargin + ascent - glyph.top);
    return {right + 2 * kMargin, ascent + descent + 2 * kMargin};
}

void requestTeamFont(std::size_t side, int number)
{
    constexpr int kPriority = 10;
    System::AsynchLoader::get().requestFile(
        "SGSM", RM_kitFontFile(number), kPriority, 0,
        [side](void* data, std::size_t size, System::AsynchLoader::Handle) {
            s_teamFonts.fonts[side] = {{static_cast<std::byte*>(data), data ? size : 0}};
        });
}

} // namespace

void RMPLAYER_loadTeamFonts()
{
    RMPLAYER_freeTeamFonts();
    const int home = gMatchSetup.kit[std::size_t(SceneKitIndex::home)].font;
    const int away = gMatchSetup.kit[std::size_t(SceneKitIndex::away)].font;
    s_teamFonts.shared = home == away;
    s_teamFonts.otherRenderer = std::exchange(gShapeTextHooks.renderText, renderTeamText);
    requestTeamFont(0, home);
    if (!s_teamFonts.shared)
        requestTeamFont(1, away);
}

void RMPLAYER_freeTeamFonts()
{
    for (TeamFont& font : s_teamFonts.fonts)
    {
        font.bySize.clear();
        if (font.file.data())
            System::AsynchLoader::get().release(font.file.data());
    }
    if (s_teamFonts.otherRenderer)
        gShapeTextHooks.renderText = s_teamFonts.otherRenderer;
    s_teamFonts = {};
}

int RMPLAYER_getTeamFont(int side)
{
    const std::size_t index = side == 1 && !s_teamFonts.shared;
    return s_teamFonts.fonts[index].file.empty() ? 0 : int(index) + 1;
}
