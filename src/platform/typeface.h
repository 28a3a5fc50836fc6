// Draws the glyphs of a TrueType font at a size in pixels.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

class Typeface
{
public:
    // Returns null if the bytes are no font. They must stay valid as long as the object. `size` is the height
    // of the font's em square.
    static std::unique_ptr<Typeface> open(std::span<const std::byte> file, int size);
    ~Typeface();
    Typeface(const Typeface&) = delete;
    Typeface& operator=(const Typeface&) = delete;

    struct Glyph
    {
        int width = 0, height = 0;
        // From the pen's position on the base line to the picture's upper left corner; top is positive
        // upwards.
        int left = 0, top = 0;
        int advance = 0;
        std::vector<std::uint8_t> coverage; // one byte a pixel, from the top row down; 255 is fully covered
        float exactAdvance = 0;             // not rounded to pixels
    };
    bool has(char32_t character) const;
    // Which parts of a glyph are moved onto whole pixels. Fitting the stems looks crisper, but changes the
    // letters' widths.
    enum class Fitting
    {
        stems,
        heights
    };
    // Draws the character, or the font's replacement box if it has no such glyph.
    Glyph draw(char32_t character, Fitting fitting = Fitting::stems);
    float kerning(char32_t first, char32_t second) const; // pixels
    float ascent() const;                                 // pixels from the top of a line to its base line
    float lineHeight() const;                             // pixels
    std::string fullName() const; // the family, then the style unless that is "Regular"

private:
    Typeface() = default;

    struct FT_LibraryRec_* m_library = nullptr;
    struct FT_FaceRec_* m_face = nullptr;
};
