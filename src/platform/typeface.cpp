#include "platform/typeface.h"

#include <freetype/freetype.h>

// FreeType gives lengths in 1/64 pixel,
static constexpr int kPixel = 64;
static constexpr float kLinearPixel = 65536; // and unhinted advances in 1/65536 pixel

std::unique_ptr<Typeface> Typeface::open(std::span<const std::byte> file, int size)
{
    std::unique_ptr<Typeface> face(new Typeface);
    if (FT_Init_FreeType(&face->m_library) ||
        FT_New_Memory_Face(face->m_library, reinterpret_cast<const FT_Byte*>(file.data()),
                           FT_Long(file.size()), 0, &face->m_face) ||
        FT_Set_Pixel_Sizes(face->m_face, 0, FT_UInt(size)))
        return nullptr;
    return face;
}

Typeface::~Typeface()
{
    FT_Done_FreeType(m_library); // also frees the faces
}

bool Typeface::has(char32_t character) const
{
    return FT_Get_Char_Index(m_face, character) != 0;
}

Typeface::Glyph Typeface::draw(char32_t character, Fitting fitting)
{
    // The hinting for monochrome fonts puts stems on whole pixels; the glyph is still drawn with smooth
    // edges.
    if (FT_Load_Char(m_face, character,
                     FT_LOAD_NO_BITMAP |
                         (fitting == Fitting::stems ? FT_LOAD_TARGET_MONO : FT_LOAD_TARGET_LIGHT)) ||
        FT_Render_Glyph(m_face->glyph, FT_RENDER_MODE_NORMAL))
        return {};
    const FT_GlyphSlotRec& slot = *m_face->glyph;
    Glyph glyph = {int(slot.bitmap.width),
                   int(slot.bitmap.rows),
                   slot.bitmap_left,
                   slot.bitmap_top,
                   int((slot.advance.x + kPixel / 2) / kPixel),
                   {},
                   float(slot.linearHoriAdvance) / kLinearPixel};
    for (int y = 0; y < glyph.height; ++y)
    {
        const std::uint8_t* row = slot.bitmap.buffer + y * slot.bitmap.pitch;
        glyph.coverage.insert(glyph.coverage.end(), row, row + glyph.width);
    }
    return glyph;
}

float Typeface::kerning(char32_t first, char32_t second) const
{
    FT_Vector step = {};
    FT_Get_Kerning(m_face, FT_Get_Char_Index(m_face, first), FT_Get_Char_Index(m_face, second),
                   FT_KERNING_UNFITTED, &step);
    return float(step.x) / kPixel;
}

float Typeface::ascent() const
{
    return float(FT_MulFix(m_face->ascender, m_face->size->metrics.y_scale)) / kPixel;
}

float Typeface::lineHeight() const
{
    return float(FT_MulFix(m_face->height, m_face->size->metrics.y_scale)) / kPixel;
}

std::string Typeface::fullName() const
{
    const std::string family = m_face->family_name ? m_face->family_name : "";
    const std::string style = m_face->style_name ? m_face->style_name : "Regular";
    return style == "Regular" ? family : family + " " + style;
}
