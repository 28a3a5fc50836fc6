// Bitmap fonts from TrueType fonts. content/fonts/NAME.txt becomes data/fonts/NAME.fnt. Its lines:
//
//     typeface FILE          the TrueType font
//     size PIXELS            of its square
//     line ASCENT DESCENT    room above and below the base line
//     width PIXELS           of the picture, a power of two
//     characters CODE…       each a number or FIRST-LAST. 127 is the box for those that are missing
//     kerning                take the typeface's pairs
//     pair CODE CODE PIXELS  one more, or another value for it

#include "qvgl/font/font.h"
#include "forge/text/lines.h"
#include "platform/typeface.h"
#include "qvgl/shape/attachments.h"
#include "system/number.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace Forge
{

namespace
{

constexpr char16_t kBox = 127;

using Pairs = std::map<char16_t, std::map<char16_t, int>>; // by the second character, then by the first

// A size, ascent or width of 0 means that its line was absent, which compile() refuses. The set
// keeps the characters sorted and without duplicates, and this order carries through to the glyph
// records in the file.
struct Recipe
{
    std::string typeface;
    int size = 0, ascent = 0, descent = 0, width = 0;
    std::set<char16_t> characters;
    bool kerning = false;
    Pairs pairs;
};

// Both bounds are inclusive. Text that is not a number and a number out of range give the same
// error, so callers can narrow the result to the type their range fits.
int numberOf(std::string_view word, int least, int most)
{
    const std::optional<int> number = NUMBER_read<int>(word);
    if (!number || *number < least || *number > most)
        throw Error(std::string(word) + " is no number from " + std::to_string(least) + " to " +
                    std::to_string(most));
    return *number;
}

// The upper bound also ends the loop over ranges in readLine(): a last code of 0xFFFF would let
// the 16-bit counter wrap to 0 and never pass it.
char16_t codeOf(std::string_view word)
{
    return char16_t(numberOf(word, ' ', 0xFFFE));
}

// A later line replaces an earlier value, while characters and pairs add up. A pair is written
// first character first but stored under its second, as findPairs() looks it up. For "65-90" the
// loop runs from 65 to 90. A word without a dash serves as both ends, because npos + 1 is 0. A
// range written backwards adds nothing.
void readLine(Recipe& recipe, std::span<const std::string> words)
{
    // The count of values must match exactly, so a known word with too many or too few falls
    // through to the error at the end.
    const auto is = [&](std::string_view name, std::size_t values)
    { return words[0] == name && words.size() == values + 1; };
    if (is("typeface", 1))
        recipe.typeface = words[1];
    else if (is("size", 1))
        recipe.size = numberOf(words[1], 4, 64);
    else if (is("line", 2))
        std::tie(recipe.ascent, recipe.descent) =
            std::pair(numberOf(words[1], 1, 64), numberOf(words[2], 0, 64));
    else if (is("width", 1))
        recipe.width = numberOf(words[1], 16, 2048);
    else if (is("kerning", 0))
        recipe.kerning = true;
    else if (is("pair", 3))
        recipe.pairs[codeOf(words[2])][codeOf(words[1])] = numberOf(words[3], -127, 127);
    else if (words[0] == "characters")
        for (const std::string_view range : words.subspan(1))
            for (char16_t code = codeOf(range.substr(0, range.find('-')));
                 code <= codeOf(range.substr(range.find('-') + 1)); ++code)
                recipe.characters.insert(code);
    else
        throw Error("this line is not understood");
}

// The record is filled in steps: drawLetters() sets the measures, placeLetters() the place in the
// picture, and findPairs() the range of pairs.
struct Letter
{
    Typeface::Glyph drawn;
    LongFontGlyph record;
};

std::vector<Letter> drawLetters(const Recipe& recipe, Typeface& face)
{
    std::vector<Letter> letters;
    for (const char16_t code : recipe.characters)
    {
        // The box is exempt, since a typeface need not have a character with this code.
        if (code != kBox && !face.has(code))
            throw Error("the typeface has no character " + std::to_string(code));
        Typeface::Glyph drawn = face.draw(code);
        // A blank stands on the base line, where it makes no measured text higher.
        const FontGlyph glyph = {.code = code,
                                 .width = std::uint8_t(drawn.width),
                                 .height = std::uint8_t(drawn.height),
                                 .advance = std::int8_t(drawn.advance),
                                 .offsetX = std::int8_t(drawn.left),
                                 .offsetY = std::int8_t(recipe.ascent - drawn.top)};
        // Taken before `drawn` is moved from. The record holds it in 16 bits beside the glyph's
        // own 8-bit one.
        const auto advance = std::int16_t(drawn.advance);
        letters.push_back({std::move(drawn), {glyph, 0, advance}});
    }
    return letters;
}

// In rows, the tallest first, and with an empty texel around each: a stretched glyph shows a little of what
// lies beside it. Returns the picture's height.
int placeLetters(std::vector<Letter>& letters, int width)
{
    // Pointers are sorted instead of the letters, which must stay in the order of their codes.
    // They hold because the vector does not grow here.
    std::vector<FontGlyph*> glyphs;
    for (Letter& letter : letters)
        glyphs.push_back(&letter.record.glyph);
    // Stable, so that letters of equal height keep the order of their codes and the same recipe
    // gives the same picture.
    std::ranges::stable_sort(glyphs, std::greater(), [](const FontGlyph* glyph) { return glyph->height; });
    int x = 1, y = 1, bottom = 1;
    for (FontGlyph* glyph : glyphs)
    {
        // One empty column is needed on either side, even for a letter alone in its row.
        if (glyph->width + 2 > width)
            throw Error("the picture is narrower than a letter");
        // The last column must stay empty. At x = 50 in a picture 64 wide, a letter of 13 ends
        // before column 63 and fits, while one of 14 starts a new row.
        if (x + glyph->width >= width)
            std::tie(x, y) = std::pair(1, bottom);
        glyph->x = std::uint16_t(std::exchange(x, x + glyph->width + 1));
        glyph->y = std::uint16_t(y);
        // The next row starts one empty texel below the tallest letter of this one: a letter 10
        // high at y = 1 gives 12. After the last row, this is the height with its empty edge.
        bottom = std::max(bottom, y + glyph->height + 1);
    }
    return bottom;
}

// White, with 16 steps of alpha.
std::vector<std::byte> paintPicture(const std::vector<Letter>& letters, int width, int height)
{
    const ShapePlan plan = {.width = width, .height = height, .type = 4, .paletteBits = 32};
    std::vector<std::byte> bytes(SHAPE_getSize(plan));
    if (bytes.empty())
        throw Error("the picture is too high");
    SHAPE& shape = SHAPE_init(bytes.data(), plan);
    // Multiplying by 17 spreads 0 to 15 over 0 to 255: step 5 becomes 85 and step 15 becomes 255.
    // The counter is unsigned because 255 shifted by 24 does not fit an int.
    for (std::uint32_t i = 0; i < 16; ++i)
        SHAPE_setPixel(*SHAPE_findPalette(shape), int(i), 0, 0, i * 17 << 24 | 0xFFFFFF);
    // Coverage is rounded to the nearest of the 16 steps: 8 gives 0, 9 gives 1, 128 gives 8 and
    // 255 gives 15. A blank without width never enters the inner loop, so nothing is divided by
    // zero.
    for (const auto& [drawn, record] : letters)
        for (int i = 0; i < drawn.width * drawn.height; ++i)
            SHAPE_setPixel(shape, record.glyph.x + i % drawn.width, record.glyph.y + i / drawn.width, 0,
                           (drawn.coverage[i] + 8u) / 17);
    return bytes;
}

// And tells each letter which are its own.
std::vector<FontKernPair> findPairs(std::vector<Letter>& letters, const Recipe& recipe, const Typeface& face)
{
    // A copy, because the lookup by [] below adds an empty entry for each second character that
    // has no pairs.
    Pairs asked = recipe.pairs;
    std::vector<FontKernPair> pairs;
    // All pairs with the same second character end up next to each other, so a start and a count
    // are enough for a letter to find its own.
    for (Letter& letter : letters)
    {
        const char16_t second = letter.record.glyph.code;
        const std::size_t before = pairs.size();
        for (const char16_t first : recipe.characters)
        {
            // A pair from the recipe wins over the typeface's, also with 0: if the typeface says
            // -2 and the recipe 0, no pair is written. Pairs with a character outside the recipe
            // are never looked at.
            int pixels = recipe.kerning ? int(std::lround(face.kerning(first, second))) : 0;
            if (asked[second].contains(first))
                pixels = asked[second][first];
            if (pixels)
                pairs.push_back({first, std::int8_t(pixels), std::uint8_t(second)});
        }
        // The start has 16 bits in the record and the count 8, so this must come before the casts
        // below. One letter can have at most 255 pairs.
        if (before > 0xFFFF || pairs.size() - before > 0xFF)
            throw Error("there are too many pairs");
        letter.record.firstPair = std::uint16_t(before);
        letter.record.glyph.kerning = std::uint8_t(pairs.size() - before);
    }
    return pairs;
}

std::vector<std::byte> makeFont(const Recipe& recipe, Typeface& face)
{
    // The order matters: painting needs the places from placeLetters(), and the records may be
    // written only after findPairs() has completed them.
    std::vector<Letter> letters = drawLetters(recipe, face);
    const int height = placeLetters(letters, recipe.width);
    const std::vector<FontKernPair> pairs = findPairs(letters, recipe, face);
    const auto pairCount = std::uint32_t(pairs.size());

    // Long glyphs find their pairs without a search through all of them.
    Font font = {.glyphCount = std::uint16_t(letters.size()),
                 .flags = pairs.empty() ? 0 : Font::kLongGlyphs,
                 .ascent = std::uint8_t(recipe.ascent),
                 .descent = std::uint8_t(recipe.descent),
                 .glyphs = sizeof(Font),
                 .lineHeight = recipe.ascent + recipe.descent};
    // Keeps room for the header, which is copied in at the end, when the offsets are known.
    std::vector<std::byte> file(sizeof font);
    // Returns the offset from the start of the file at which the added bytes begin.
    const auto add = [&](std::span<const std::byte> bytes)
    {
        file.insert(file.end(), bytes.begin(), bytes.end());
        return std::uint32_t(file.size() - bytes.size());
    };
    // The header's flags must be set by now. Only the first glyphSize() bytes of each record are
    // written.
    for (const Letter& letter : letters)
        add(std::as_bytes(std::span(&letter.record, 1)).first(font.glyphSize()));
    // The header points at the count, and the pairs follow directly behind it.
    font.kerning = add(std::as_bytes(std::span(&pairCount, 1)));
    add(std::as_bytes(std::span(pairs)));
    font.shape = add(paintPicture(letters, recipe.width, height));
    font.size = std::uint32_t(file.size());
    std::memcpy(file.data(), &font, sizeof font);
    return file;
}

std::vector<std::byte> compile(const Place& place, const std::string& source)
{
    Recipe recipe;
    forEachLine(place, source, [&](std::span<const std::string> words) { readLine(recipe, words); });
    try
    {
        // A missing width is 0, which has no bit set and so fails here too. A descent of 0 is
        // allowed.
        if (recipe.typeface.empty() || !recipe.size || !recipe.ascent ||
            !std::has_single_bit(unsigned(recipe.width)))
            throw Error("it needs a typeface, a size, a line and a width that is a power of two");
        // A relative name is looked up beside the recipe, while an absolute one replaces the
        // folder.
        const fs::path path = fs::path(source).parent_path() / recipe.typeface;
        // Declared before the face, so the bytes outlive it.
        const std::vector<std::byte> outlines = place.read(path.string());
        const std::unique_ptr<Typeface> face = Typeface::open(outlines, recipe.size);
        if (!face)
            throw Error(recipe.typeface + " is no TrueType font");
        return makeFont(recipe, *face);
    }
    catch (const Error& error)
    {
        throw Error(source + ": " + error.what());
    }
}

void build(const Place& place)
{
    for (const std::string& source : place.list("content/fonts", ".txt"))
        place.write("data/fonts/" + fs::path(source).stem().string() + ".fnt", compile(place, source));
}

int byHand(std::span<const std::string> arguments)
{
    if (arguments.size() != 2)
        throw Error("forge font FILE.fnt DESCRIPTION.txt");
    // Both folders are empty, which is why the names are made absolute.
    const Place anywhere("", "");
    anywhere.write(fs::absolute(arguments[0]).string(), compile(anywhere, fs::absolute(arguments[1])));
    return 0;
}

const Format kFormat{.name = "font",
                     .summary = "FILE.fnt DESCRIPTION.txt: a bitmap font from a TrueType font",
                     .sources = {"content/fonts", "/usr/share/fonts/truetype/dejavu"},
                     .build = build,
                     .command = byHand};
// Must stay below kFormat: objects in one source file are initialised in the order of their
// definitions, and this one copies it.
const Registration kRegistered(kFormat);

} // namespace

} // namespace Forge
