// The TrueType fonts that are rendered while the game runs: those of the menus, and those of the kits' names
// and numbers. Registering a font makes this the renderer behind gShapeTextHooks.
#pragma once

#include "platform/typeface.h"
#include "qvgl/font/shape_text.h"

#include <optional>
#include <unordered_map>

// Returns the font's handle, 1 to 16. Returns 0, the handle of the built-in font, with a message if the bytes
// are no font or the set is full. The bytes stay the caller's and must last until FEFONT_unregister.
int FEFONT_register(std::span<const std::byte> file, std::string_view source);
void FEFONT_unregister(int font);           // 0 is ignored
int FEFONT_find(std::string_view fullName); // such as "Roboto Condensed Bold"; 0 if there is none

// One font at one size. Glyphs are rendered when they are first asked for.
class SizedFont
{
public:
    SizedFont(std::unique_ptr<Typeface> typeface, Typeface::Fitting fitting)
        : m_typeface(std::move(typeface)), m_fitting(fitting)
    {
    }
    const Typeface& typeface() const { return *m_typeface; }
    const Typeface::Glyph& glyph(char32_t character);

private:
    std::unique_ptr<Typeface> m_typeface;
    Typeface::Fitting m_fitting;
    std::unordered_map<char32_t, Typeface::Glyph> m_glyphs;
};
// Returns null for an unknown handle. The result lasts until the next call.
SizedFont* FEFONT_getSized(int font, int pixelSize, Typeface::Fitting fitting);

// The renderer for gShapeTextHooks. The text's box is that of its ink, with a margin that keeps it off the
// texture's clamped edges.
ShapeTextSize FEFONT_renderText(SHAPE& coverage, const ShapeText& text);
