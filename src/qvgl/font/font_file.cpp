/*
 * Checks a font image before it is used in place, and loads the two built-in fonts. The Font is
 * the start of the loaded block itself, so freeing the font frees the whole file. The checks go
 * from header to picture to glyphs, because the later ones read through offsets that the earlier
 * ones have tested.
 */
#include "qvgl/font/font_file.h"

#include "file/files.h"
#include "qvgl/font/layout.h"
#include "qvgl/object/debug_print.h"
#include "qvgl/shape/convert.h"
#include "qvgl/shape/shape_file.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/shutdown.h"

namespace
{

Font *s_default = nullptr, *s_match = nullptr;

// Behind the header, which is written to.
bool holds(const Font& font, std::size_t offset, std::size_t size)
{
    return offset >= sizeof font && offset + size <= font.size;
}

bool holdsPairs(const Font& font, const FontGlyph& glyph)
{
    // A glyph without pairs never reads the table, so the font's kerning offset does not matter
    // for it.
    if (!glyph.kerning)
        return true;
    if (!holds(font, font.kerning, sizeof(std::uint32_t)))
        return false;
    const std::span<const std::byte> pairs = std::as_bytes(FONT_getPairs(font, glyph));
    // Turns the address of the pairs back into an offset from the font's start, as holds expects.
    return holds(font, std::size_t(pairs.data() - font.at<std::byte>(0)), pairs.size());
}

std::string_view findGlyphFault(const Font& font)
{
    for (std::size_t i = 0; i < font.glyphCount; ++i)
    {
        const FontGlyph& glyph = font.glyph(i);
        // Equal codes are refused too, so the codes rise strictly.
        if (i && glyph.code <= font.glyph(i - 1).code)
            return "has glyphs out of order";
        if (glyph.x + glyph.width > font.picture().width || glyph.y + glyph.height > font.picture().height)
            return "has a glyph outside its picture";
        if (!holdsPairs(font, glyph))
            return "has kerning outside itself";
    }
    return {};
}

std::string_view findFault(std::span<const std::byte> image)
{
    // The size comes first, as the cast below needs a complete header.
    if (image.size() < sizeof(Font) || std::memcmp(image.data(), Font().magic, 4) != 0)
        return "is no font";
    const auto& font = *reinterpret_cast<const Font*>(image.data());
    if (font.size > image.size() || !holds(font, font.glyphs, font.glyphCount * font.glyphSize()) ||
        !holds(font, font.shape, sizeof(SHAPE)))
        return "is cut short";
    // The shape is shown only the bytes up to the font's own size, so it cannot extend past the
    // font even when the image is longer.
    if (const auto fault = SHAPE_findFault(image.first(font.size).subspan(font.shape)); !fault.empty())
        return fault;
    if (!SHAPE_isDxt(font.picture().code) && !SHAPE_converterClass(font.picture().code))
        return "has a picture that cannot be drawn";
    return findGlyphFault(font);
}

Font& loadBuiltIn(const char* path)
{
    Font* font = FONT_loadFile(path);
    // The report must not return, since the null pointer would be dereferenced next.
    if (!font)
        ERROR_report("FONT_loadFile - the game's files are missing or damaged: %s\n", path);
    return *font;
}

} // namespace

Font* FONT_openFile(std::span<std::byte> image, std::string_view source)
{
    if (const std::string_view fault = image.empty() ? "cannot be read" : findFault(image); !fault.empty())
    {
        QVGL::ReportRefusal("FONT_openFile", source, fault);
        return nullptr;
    }
    auto* font = reinterpret_cast<Font*>(image.data());
    // These fields are part of the file's bytes. Left as read, they could pass for a texture that
    // the renderer would draw with or delete.
    font->prepared = {};
    return font;
}

Font* FONT_loadFile(std::string_view path)
{
    const LoadedFile loaded = APP_loadfile("Fonts", path, {.flags = kMemSecondAlignment});
    Font* font = FONT_openFile({static_cast<std::byte*>(loaded.data), loaded.size}, path);
    // A refused image has no other owner.
    if (!font)
        MEM_free(loaded.data);
    return font;
}

Font& FONT_getDefault()
{
    if (!s_default)
    {
        s_default = &FONT_prepare(loadBuiltIn("data/fonts/default.fnt"));
        SHUTDOWN_add(FONT_shutdownDefault);
    }
    return *s_default;
}

void FONT_shutdownDefault()
{
    // The release reads the font's prepared fields, so it must come before the block is freed.
    if (s_default)
        FONT_release(*s_default);
    // With the pointer null again, a later FONT_getDefault loads the font afresh and puts this
    // function back on the list.
    MEM_free(std::exchange(s_default, nullptr));
    SHUTDOWN_remove(FONT_shutdownDefault);
}

Font& FONT_getMatchFont()
{
    if (!s_match)
    {
        s_match = &loadBuiltIn("data/fonts/match.fnt");
        // Only the block is freed here: this font was not prepared here, so whoever prepares it
        // must also release it.
        SHUTDOWN_add([] { MEM_free(std::exchange(s_match, nullptr)); });
    }
    return *s_match;
}
