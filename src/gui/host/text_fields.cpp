#include "gui/host/text_fields.h"

#include "file/files.h"
#include "render/frame/font_set.h"
#include "system/text.h"

namespace
{

constexpr const char* kMenuFontFiles[] = {"data/fonts/RobotoCondensed-Regular.ttf",
                                          "data/fonts/RobotoCondensed-Bold.ttf",
                                          "data/fonts/RobotoCondensed-BoldItalic.ttf"};
constexpr float kTextMargin = 2;     // units by which ink may leave the rectangle
constexpr float kLargestText = 4096; // pixels: the limit for a texture's side and a font's size

int s_firstMenuFont = 0;

struct TextLine
{
    std::u32string characters;
    float width = 0; // pixels
};

struct PlacedLetter
{
    const Typeface::Glyph* glyph;
    int x, y; // of its top left corner, in pixels from that of the rectangle
};

struct PixelBox
{
    int left = INT32_MAX, top = INT32_MAX, right = INT32_MIN, bottom = INT32_MIN;
    bool operator==(const PixelBox&) const = default;
};

float measureLine(SizedFont& font, std::u32string_view characters)
{
    float width = 0;
    for (const char32_t character : characters)
        width += font.glyph(character).exactAdvance;
    return width;
}

// CR LF, LF and CR end a line. A line that grows beyond `widest` is broken at its last blank, or
// within its only word.
std::vector<TextLine> breakIntoLines(SizedFont& font, std::string_view text, float widest)
{
    std::vector<TextLine> lines(1);
    char32_t previous = 0;
    for (const char32_t character : System::VornString::toWide(text))
    {
        if (std::exchange(previous, character) == '\r' && character == '\n')
            continue;
        if (character == '\r' || character == '\n')
        {
            lines.emplace_back();
            continue;
        }
        TextLine& line = lines.back();
        line.characters += character;
        line.width += font.glyph(character).exactAdvance;
        if (line.width <= widest || line.characters.size() == 1)
            continue;
        const std::size_t blank = line.characters.rfind(' ');
        const bool atBlank = blank != line.characters.npos;
        const std::size_t end = atBlank ? blank : line.characters.size() - 1;
        const std::u32string rest = line.characters.substr(atBlank ? end + 1 : end);
        line.characters.resize(end);
        line.width = measureLine(font, line.characters);
        lines.push_back({rest, measureLine(font, rest)});
    }
    return lines;
}

std::vector<PlacedLetter> placeLetters(SizedFont& font, std::span<const TextLine> lines,
                                       KivAlignment alignment, float width)
{
    std::vector<PlacedLetter> letters;
    float baseline = font.typeface().ascent();
    for (const TextLine& line : lines)
    {
        const float room = std::max(width - line.width, 0.0f);
        float pen = alignment == KivAlignment::right    ? room
                    : alignment == KivAlignment::centre ? room / 2
                                                        : 0;
        for (const char32_t character : line.characters)
        {
            const Typeface::Glyph& glyph = font.glyph(character);
            if (!glyph.coverage.empty())
                letters.push_back(
                    {&glyph, int(std::lround(pen)) + glyph.left, int(std::lround(baseline)) - glyph.top});
            pen += glyph.exactAdvance;
        }
        baseline += font.typeface().lineHeight();
    }
    return letters;
}

PixelBox measureInk(std::span<const PlacedLetter> letters)
{
    PixelBox box;
    for (const auto& [glyph, x, y] : letters)
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + glyph->width),
               std::max(box.bottom, y + glyph->height)};
    return box;
}

// Returns a white picture of the box whose alpha is the letters' coverage.
OwnedShape paintLetters(std::span<const PlacedLetter> letters, PixelBox box)
{
    constexpr std::uint32_t kClearWhite = 0x00FFFFFF, kAlphaShift = 24;
    const int width = box.right - box.left, height = box.bottom - box.top;
    OwnedShape picture = SHAPE_create({.width = width, .height = height, .type = 32});
    if (!picture)
        return nullptr;
    auto* const pixels = reinterpret_cast<std::uint32_t*>(SHAPE_getPixels(*picture));
    const int pitch = SHAPE_getPitch(*picture) / int(sizeof *pixels);
    std::fill_n(pixels, pitch * height, kClearWhite);
    for (const auto& [glyph, left, top] : letters)
        for (int y = std::max(top, box.top); y < std::min(top + glyph->height, box.bottom); ++y)
            for (int x = std::max(left, box.left); x < std::min(left + glyph->width, box.right); ++x)
            {
                std::uint32_t& pixel = pixels[(y - box.top) * pitch + x - box.left];
                const std::uint32_t sum =
                    (pixel >> kAlphaShift) + glyph->coverage[(y - top) * glyph->width + x - left];
                pixel = std::min(sum, 255u) << kAlphaShift | kClearWhite;
            }
    return picture;
}

} // namespace

void KivAuxFontsInit()
{
    static auto* const files = new std::array<std::string, std::size(kMenuFontFiles)>; // outlast the font set
    if (s_firstMenuFont != 0)
        return;
    for (std::size_t i = 0; i < files->size(); ++i)
    {
        (*files)[i] = FILE_readtext(kMenuFontFiles[i]).value_or("");
        const int font = FEFONT_register(std::as_bytes(std::span((*files)[i])), kMenuFontFiles[i]);
        if (s_firstMenuFont == 0)
            s_firstMenuFont = font;
    }
}

KivAuxTextRecord* KivAuxCreateText(const KivTextRequest& request, float scale, int& lines)
{
    const auto toPixels = [scale](float units)
    { return units > 0 ? std::min(units * scale, kLargestText) : 0; };
    const int named = FEFONT_find(request.font);
    SizedFont* const font =
        FEFONT_getSized(named ? named : s_firstMenuFont,
                        std::max(int(std::lround(toPixels(request.size))), 1), Typeface::Fitting::heights);
    if (!font)
        return nullptr;

    const KivBounds& bounds = request.bounds;
    const float width = toPixels(bounds.right - bounds.left), height = toPixels(bounds.bottom - bounds.top);
    const auto all = breakIntoLines(*font, request.text, request.wordWrap ? width : INFINITY);
    lines = int(all.size());
    const auto shown = std::span(all).subspan(std::size_t(std::clamp(request.scroll, 1, lines) - 1));
    const auto letters = placeLetters(*font, shown, request.alignment, width);

    const int margin = int(std::ceil(kTextMargin * scale));
    const PixelBox whole = measureInk(letters);
    const PixelBox box = {std::max(whole.left, -margin), std::max(whole.top, -margin),
                          std::min(whole.right, int(width) + margin),
                          std::min(whole.bottom, int(height) + margin)};
    auto* const record = new KivAuxTextRecord{.colour = request.colour, .cut = box != whole};
    if (box.left < box.right && box.top < box.bottom)
        record->picture = paintLetters(letters, box);
    if (!record->picture)
        return record;
    record->texture.CreateForShape(*record->picture);
    record->texture.SetClampMode(GpuAddress::clamp);
    record->ink = {bounds.left + float(box.left) / scale, bounds.top + float(box.top) / scale,
                   bounds.left + float(box.right) / scale, bounds.top + float(box.bottom) / scale};
    return record;
}

void KivAuxReleaseText(void* record)
{
    delete static_cast<KivAuxTextRecord*>(record);
}
