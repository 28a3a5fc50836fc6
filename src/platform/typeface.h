// Letters from the outlines of a TrueType font, at a size in pixels.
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
    // Null when the bytes are no font. They stay while it is used. The size is that of the font's square.
    static std::unique_ptr<Typeface> open(std::span<const std::byte> file, int size);
    ~Typeface();
    Typeface(const Typeface&) = delete;
    Typeface& operator=(const Typeface&) = delete;

    struct Glyph
    {
        int width = 0, height = 0;
        int left = 0, top = 0; // from the pen on the base line to the upper left corner; top counts upwards
        int advance = 0;
        std::vector<std::uint8_t> coverage; // rows from the top, up to 255
        float exactAdvance = 0;             // not rounded to pixels
    };
    bool has(char32_t character) const;
    // What is moved onto whole pixels. Fitting the stems too is crisper, but distorts the letters' widths.
    enum class Fitting
    {
        stems,
        heights
    };
    // Draws the font's own box for a character that it lacks.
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
