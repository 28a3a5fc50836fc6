// lab text [--png FILE]: a page in both built-in fonts with what was measured drawn around the words, text
// written into shapes, and texts that a layout table places.

#include "system/text.h"
#include "lab/drawing/page.h"
#include "qvgl/font/font_file.h"
#include "qvgl/font/layout_table.h"
#include "qvgl/font/shape_text.h"
#include "qvgl/shape/pixels.h"

namespace
{

using Lab::Box;
using Lab::Page;

// The page has to hold the lowest section: the first box of the layout table ends at 374 + 56 =
// 430.
constexpr int kWidth = 640, kHeight = 440;
constexpr float kMargin = 8;
constexpr std::uint32_t kWhite = 0xFFFFFFFF, kBoxColour = 0xFFC03838;

// Returns where the next one may begin.
float printInBox(Page& page, Font& font, float x, float y, std::u16string_view text)
{
    // The extent's left and top are offsets from the print position, so the frame shows where the
    // measuring expects the letters, and any that spill out show a mismatch. With x 8, left 1 and
    // width 40 the next text begins at 57.
    const FontExtent extent = FONT_measureTextWide(font, text);
    page.frame({x + extent.left, y + extent.top, extent.width, extent.height}, kBoxColour);
    FONT_printWide(font, x, y, text);
    return x + extent.left + extent.width + 8;
}

// Words run on to the right from the margin and are not wrapped, so a list must fit the page's
// width. The font's colour is set here and stays white afterwards.
void printWords(Page& page, Font& font, float y, std::initializer_list<std::u16string_view> words)
{
    font.colour = kWhite;
    float x = kMargin;
    for (const std::u16string_view word : words)
        x = printInBox(page, font, x, y, word);
}

void printAllGlyphs(Font& font, float y, std::size_t inLine)
{
    WideString text;
    // The break goes in front of a glyph, and the test of i keeps one from the very start: with 56
    // in a line, breaks come before glyphs 56, 112 and so on.
    for (std::size_t i = 0; i < font.glyphCount; ++i)
        text += (i && i % inLine == 0 ? u"\n" : u"") + WideString(1, font.glyph(i).code);
    font.colour = 0xFFB0E0FF;
    FONT_printWide(font, kMargin, y, text);
}

void drawFonts(Page& page)
{
    // These are references to the fonts themselves, so what is set on them lasts beyond this
    // function.
    Font &small = FONT_getDefault(), &match = FONT_getMatchFont();
    page.heading(kMargin, 2, "The default font");
    printAllGlyphs(small, 20, 200);
    // The samples take in accented letters, a letter that the text itself calls lacking, and a
    // line break, so the measured box can be compared for each.
    printWords(page, small, 36,
               {u"fps:59.94", u"Kick-off", u"jumping quickly", u"Müller", u"ÉTÉ, in the other case",
                u"lacking: Ж", u"two\nlines"});

    page.heading(kMargin, 58, "The match's font");
    printAllGlyphs(match, 76, 56);
    printWords(page, match, 180,
               {u"AVAILABLE", u"Two yellows", u"1,5", u"90+3'", u"Żółć", u"Ørjan", u"€ ™ π", u"lacking: Ж.",
                u"2 : 1\n(0 : 0)"});
    // As the scale doubles, the bias is halved, from 0.5 to 0.25, which keeps their product the
    // same.
    match.scaleX = match.scaleY = 2;
    match.biasX = match.biasY = 0.25f;
    printWords(page, match, 212, {u"Twice", u"as large"});
    // Printed through printInBox, because printWords would set the colour back to white.
    match.filter = 0;
    match.colour = 0xC080FF80;
    printInBox(page, match, 230, 212, u"point filter, green");
    // Puts filter, scale and bias back, as drawLayoutTable uses the same font later. The colour
    // needs no reset, since that function sets its own for each row.
    match.filter = Font::kBilinear;
    match.scaleX = match.scaleY = 1;
    match.biasX = match.biasY = 0.5f;
}

void drawTextInShapes(Page& page)
{
    struct Sample
    {
        const char* label;
        int type;
        ShapeText text;
    };
    // The second and third sample hold the same word, once with shrinking and once without, to be
    // compared side by side. The samples also cover three shape types.
    static constexpr Sample kSamples[] = {
        {"4444, size 56", 4444, {.text = u"10", .size = 56, .colour = 0xFFE040}},
        {"shrunk to fit", 32, {.text = u"GOALKEEPER", .size = 40, .shrink = true}},
        {"not shrunk", 32, {.text = u"GOALKEEPER", .size = 32}},
        {"at 4, 4", 1555, {.text = u"Banner", .size = 16, .colour = 0x80FFFF, .x = 4, .y = 4}}};
    page.heading(kMargin, 252, "Text in shapes");
    Box box = {kMargin, 282, 128, 64};
    for (const auto& [label, type, text] : kSamples)
    {
        // Each sample gets a new shape of the same size as its box, so the picture is not
        // stretched. The text has to be in the shape before the texture is made from it.
        const OwnedShape shape =
            SHAPE_create({.width = 128, .height = 64, .type = type, .nameSize = kShapeNameSize});
        SHAPE_drawText(*shape, text);
        QVGL::TAR texture;
        texture.CreateFromShape(*shape);
        page.label(box.x, box.y - 11, label);
        // The ground is filled before the picture goes on top, so that it can show through where
        // the shape is transparent.
        page.fill(box, 0xFF2848A0);
        page.picture(box, texture);
        // Each box begins 128 + 8 = 136 further on; the fourth begins at 416 and ends at 544.
        box.x += box.width + kMargin;
    }
}

void drawLayoutTable(Page& page)
{
    constexpr std::string_view kTexts[] = {"left, top", "in the middle", "right, bottom"};
    QVGL::TextLayoutTable table;
    // The cells are separated by tabs, so two tabs in a row are an empty cell. The second and
    // third rows leave Y, WIDTH and HEIGHT empty, and each names just one colour part, so the page
    // also shows what Parse makes of gaps.
    table.Parse("STRINGID\tX\tY\tWIDTH\tHEIGHT\tJUSTIFY_X\tJUSTIFY_Y\tR\tB\n"
                "0\t9\t374\t200\t56\tleft\ttop\n"
                "1\t219\t\t\t\tcenter\tcenter\t128\n"
                "2\t429\t\t\t\tright\tbottom\t\t128\n");
    page.heading(kMargin, 352, "A layout table");
    Font& font = FONT_getMatchFont();
    for (const QVGL::TextLayoutRow& row : table.rows)
    {
        using enum QVGL::Justify;
        // The share of the spare room that goes before the text. With a box 200 wide and a text 80
        // wide, 120 are spare: left puts 0 before it, centre 60 and right 120.
        const auto share = [](QVGL::Justify how) {
            return how == centre ? 0.5f : how == left || how == top ? 0 : 1;
        };
        const Box box = {float(row.x), float(row.y), float(row.width), float(row.height)};
        // The row's id is the index into kTexts, so the table may use only 0 to 2.
        const FontExtent extent = FONT_measureText(font, kTexts[row.stringId]);
        page.frame(box, kBoxColour);
        font.colour = Pixel::of(row.a, row.r, row.g, row.b);
        // Taking off the extent's left and top puts the measured edge, not the print position, at
        // the box's edge. Rounding down keeps the shift whole: 119 spare units centred give 59,
        // not 59.5.
        FONT_print(font, box.x - extent.left + std::floor((box.width - extent.width) * share(row.justifyX)),
                   box.y - extent.top + std::floor((box.height - extent.height) * share(row.justifyY)),
                   kTexts[row.stringId]);
    }
}

int show(const Lab::Arguments& arguments)
{
    return Page::show(arguments, "lab text", kWidth, kHeight,
                      [](Page& page)
                      {
                          drawFonts(page);
                          drawTextInShapes(page);
                          drawLayoutTable(page);
                      });
}

const Lab::Subject kSubject("text", "both built-in fonts, with the measured boxes around the words",
                            {{"--png FILE", "draws into a picture, without a window"},
                             {"--like FILE", "fails if the result differs from this picture"}},
                            show);

} // namespace
