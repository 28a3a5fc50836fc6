// Bitmap fonts. A font is one block with a glyph table, kerning pairs and a glyph atlas, used in place in its
// file (font_file.h). Drawing and measuring share one layout (layout.h).
//
//     FONT_setHooks(FONTRENDER_hooks);          // once there is a display
//     Font& font = FONT_getDefault();
//     font.colour = 0xFFFFFF00;
//     FONT_print(font, 30, 20, "Half time");    // the upper left corner of the line, in pixels
//
// Each byte of a narrow text is one character. A character that the font lacks is tried in the other letter
// case, then drawn as glyph 127, or else left out.
#pragma once

#include "qvgl/shape/shape.h"
#include "system/ref.h"

#include <string_view>

namespace QVGL
{
class TAR;
}

struct [[gnu::packed]] FontGlyph
{
    std::uint16_t code;
    std::uint8_t width, height;
    std::uint16_t x, y; // in the atlas
    std::int8_t advance;
    std::int8_t offsetX, offsetY; // from the pen position, which is on the line's top edge
    std::uint8_t kerning;         // 0 if no kerning pair ends in this glyph
};
// In this form, each glyph has its own run of `kerning` pairs.
struct [[gnu::packed]] LongFontGlyph
{
    FontGlyph glyph;
    std::uint16_t firstPair;
    std::int16_t advance; // replaces glyph.advance
};
// The table of pairs begins with a 32-bit count.
struct [[gnu::packed]] FontKernPair
{
    std::uint16_t previous;
    std::int8_t adjustment;
    std::uint8_t current; // the low byte of its code; not read for long glyphs
};
static_assert(sizeof(FontGlyph) == 12 && sizeof(LongFontGlyph) == 16 && sizeof(FontKernPair) == 4);

struct Font
{
    static constexpr std::uint32_t kLongGlyphs = 1 << 18;
    static constexpr std::uint32_t kBilinear = 1;
    static constexpr std::uint32_t kOverAll = 0, kWithDepth = 1;

    char magic[4] = {'F', 'N', 'T', 'F'};
    std::uint32_t size = 0;
    std::uint16_t version = 0, glyphCount = 0;
    std::uint32_t flags = 0;
    std::uint16_t unread16 = 0;
    std::uint8_t ascent = 0, descent = 0; // their sum is the line spacing
    // Bytes from the font's start. The glyphs are sorted by their codes.
    std::uint32_t glyphs = 0, kerning = 0, shape = 0;

    // Drawing parameters. FONT_prepare resets the fields from z to scaleY; the caller may change any of them.
    std::uint32_t colour = 0xFFFFFFFF;
    std::int32_t lineHeight = 0;
    float z = 0, reciprocalW = 1;
    float biasX = 0, biasY = 0; // texels; 0.5 / scale aligns text with its measured box
    float scaleX = 1, scaleY = 1;
    float unread64[2] = {};
    std::uint32_t filter = kBilinear;   // any other value: point sampling
    std::uint32_t depthMode = kOverAll; // any other value: as for the previous text
    std::uint32_t unread80[7] = {};

    // Owned by the glyph renderer while the font is prepared.
    struct Prepared
    {
        Ref<SHAPE> shape;
        Ref<QVGL::TAR> texture;
        Ref<SHAPE> converted;
        float reciprocalHeight = 0, reciprocalWidth = 0;
    } prepared;

    template<class Record>
    const Record* at(std::size_t offset) const
    {
        return reinterpret_cast<const Record*>(reinterpret_cast<const std::byte*>(this) + offset);
    }
    bool hasLongGlyphs() const { return flags & kLongGlyphs; }
    std::size_t glyphSize() const { return hasLongGlyphs() ? sizeof(LongFontGlyph) : sizeof(FontGlyph); }
    const FontGlyph& glyph(std::size_t index) const { return *at<FontGlyph>(glyphs + index * glyphSize()); }
    const SHAPE& picture() const { return *at<SHAPE>(shape); }
};
static_assert(sizeof(Font) == 128 && offsetof(Font, colour) == 32 && offsetof(Font, filter) == 72 &&
              offsetof(Font, prepared) == 108);

// The back end that draws glyphs; by default nothing is drawn. Any hook but drawGlyph may be null.
struct FontHooks
{
    void (*drawGlyph)(const FontGlyph& glyph, float x, float y) = [](const FontGlyph&, float, float) {};
    void (*begin)(Font& font) = nullptr;
    void (*end)(Font& font) = nullptr;
    void (*prepare)(Font& font) = nullptr;
    void (*release)(Font& font) = nullptr;
};
void FONT_setHooks(const FontHooks& hooks);

// A font must lie in the memory region and be prepared before it is drawn. Each prepare needs a release. The
// first release frees the texture, so a font should have a single owner.
Font& FONT_prepare(Font& font);
void FONT_release(Font& font);

void FONT_print(Font& font, float x, float y, std::string_view text);
void FONT_printWide(Font& font, float x, float y, std::u16string_view text);

// The bounding box of a text printed at (0, 0), in pixels; all 0 if it has no glyphs.
struct FontExtent
{
    float left = 0, top = 0, width = 0, height = 0;
    friend bool operator==(const FontExtent&, const FontExtent&) = default;
};
FontExtent FONT_measureText(const Font& font, std::string_view text);
FontExtent FONT_measureTextWide(const Font& font, std::u16string_view text);
