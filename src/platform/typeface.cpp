#include "platform/typeface.h"

#include <freetype/freetype.h>

// FreeType's lengths have six bits behind the point.
static constexpr int kPixel = 64;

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
    FT_Done_FreeType(m_library); // and its faces
}

bool Typeface::has(char32_t character) const
{
    return FT_Get_Char_Index(m_face, character) != 0;
}

Typeface::Glyph Typeface::draw(char32_t character)
{
    // The fitting that is meant for black and white puts stems on whole pixels; the edges are smooth all the
    // same.
    if (FT_Load_Char(m_face, character, FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_MONO) ||
        FT_Render_Glyph(m_face->glyph, FT_RENDER_MODE_NORMAL))
        return {};
    const FT_GlyphSlotRec& slot = *m_face->glyph;
    Glyph glyph = {int(slot.bitmap.width),
                   int(slot.bitmap.rows),
                   slot.bitmap_left,
                   slot.bitmap_top,
                   int((slot.advance.x + kPixel / 2) / kPixel),
                   {}};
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
