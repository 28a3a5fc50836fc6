/*
 * Takes bitmap fonts from the file to the draw call. SmallFont is a whole font file laid out in
 * memory, so a test can change one field and see what follows. The Font tests lay out and measure
 * text, damage the file and look into the font of the match, all without a display. The
 * GlyphRenderer tests add a fake display and the drawing hooks, then read back the vertices,
 * indices and textures that reach it. The expected places and corners are sums over the small
 * glyph table, so a change there moves them.
 */
#include "qvgl/display/fake_display.h"
#include "qvgl/font/font_file.h"
#include "qvgl/font/glyph_renderer.h"
#include "qvgl/font/layout.h"
#include "qvgl/object/image.h"
#include "qvgl/state/tar.h"

namespace
{

// Short glyphs, and a picture of 16 x 3 pixels of 4 bits.
struct SmallFont
{
    // The offsets count from the start of the struct, as they would from the start of a file. The
    // one for kerning leads to the count, which stands right before the pairs.
    Font font = {.size = sizeof(SmallFont),
                 .glyphCount = 4,
                 .ascent = 7,
                 .descent = 2,
                 .glyphs = offsetof(SmallFont, glyphs),
                 .kerning = offsetof(SmallFont, pairCount),
                 .shape = offsetof(SmallFont, picture)};
    // The first eight values are code, width, height, x and y in the picture, advance, and the
    // offsets right and down. Codes must rise, and 127 is the box shown for a letter that the font
    // lacks.
    FontGlyph glyphs[4] = {{'a', 4, 2, 1, 1, 5, 1, 3, 0},
                           {'b', 3, 3, 6, 0, 4, 0, 1, 1},
                           {127, 2, 2, 10, 0, 3, 0, 0, 0},
                           {0xC9, 2, 2, 13, 0, 6, 0, -1, 0}};
    std::uint32_t pairCount = 3;
    // Two pairs begin with a, so a search that compared only the first letter would find -9 where
    // -2 is right.
    FontKernPair pairs[3] = {{'a', -9, 'c'}, {'a', -2, 'b'}, {127, 1, 'b'}};
    SHAPE picture = {.code = ShapeCode::p4, .width = 16, .height = 3};
    // 16 x 3 pixels of half a byte are just these 24 bytes, so one more row is already too much.
    std::byte pixels[24] = {};
};

std::string laidOut(const Font& font, std::u16string_view text)
{
    std::string found;
    FONT_layOut(font, 10, 20, text,
                [&](const FontGlyph& glyph, float x, float y) {
                    found += std::to_string(glyph.code) + "@" + std::to_string(int(x)) + "," +
                             std::to_string(int(y)) + " ";
                });
    return found;
}

class GlyphRenderer : public OpenFakeDisplay
{
protected:
    void SetUp() override
    {
        OpenFakeDisplay::SetUp();
        FONT_setHooks(FONTRENDER_hooks);
    }
    // The hooks are shared by the whole program and must not stay set for other tests.
    void TearDown() override { FONT_setHooks({}); }

    // The order of these members counts: image copies small, and font is opened from the copy.
    // This happens before SetUp sets the hooks. The file must be one that is accepted, as the
    // result is dereferenced at once.
    const SmallFont small;
    const ObjectImage image{std::as_bytes(std::span(&small, 1))};
    Font& font = *FONT_openFile(image.bytes, "small");
};

} // namespace

TEST(Font, lays_a_text_out)
{
    SmallFont small;
    // From 10, a advances by 5 and its pair with b takes 2 off, which puts b at 13. A new line
    // adds ascent and descent, 7 + 2. Letters missing in one case are drawn in the other, and the
    // unknown letter becomes the box, after which b stands at 10 + 3 + 1.
    const std::pair<const char16_t*, const char*> kCases[] = {{u"ab", "97@10,20 98@13,20 "},
                                                              {u"AB", "97@10,20 98@13,20 "},
                                                              {u"a\nb", "97@10,20 98@10,29 "},
                                                              {u"é", "201@10,20 "},
                                                              {u"\u0141b", "127@10,20 98@14,20 "}};
    for (const auto& [text, places] : kCases)
        EXPECT_EQ(laidOut(small.font, text), places);

    // Without a box the question mark is left out and does not part a from b: 10 + (5 - 2) * 2 =
    // 16. The line is at 20 + 9 * 1.5 = 33.5, which laidOut cuts to 33.
    small.font.glyphCount = 2; // no box
    small.font.scaleX = 2;
    small.font.scaleY = 1.5f;
    EXPECT_EQ(laidOut(small.font, u"\na?b"), "97@10,33 98@16,33 ");
}

TEST(Font, measures_what_the_glyphs_cover)
{
    SmallFont small;
    EXPECT_EQ(FONT_measureText(small.font, ""), FontExtent());
    // An extent is left, top, width and height. Here a covers 1 to 5 across and 3 to 5 down, and b
    // covers 3 to 6 and 1 to 4.
    EXPECT_EQ(FONT_measureText(small.font, "ab"), (FontExtent{1, 1, 5, 4}));
    small.font.scaleY = 2;
    // The first glyph starts at -1 * 2, and a ends at (9 + 3 + 2) * 2 = 28 on the second line, so
    // the height is 30.
    EXPECT_EQ(FONT_measureText(small.font, "\xC9\na"), (FontExtent{0, -2, 5, 30}));
}

TEST(Font, is_refused_by_name_when_damaged)
{
    // Each damage breaks one rule. Equal codes already count as out of order, and a width of 4 at
    // x 13 ends at 17 in a picture of 16.
    const std::pair<void (*)(SmallFont&), const char*> kCases[] = {
        {[](SmallFont& file) { file.font.magic[3] = 'X'; }, "is no font"},
        {[](SmallFont& file) { ++file.font.size; }, "is cut short"},
        {[](SmallFont& file) { file.font.glyphCount = 99; }, "is cut short"},
        {[](SmallFont& file) { file.font.shape = 100; }, "is cut short"},
        {[](SmallFont& file) { file.picture.height = 4; }, "has a picture that is cut short"},
        {[](SmallFont& file) { file.picture.code = ShapeCode(1); }, "has a picture that cannot be drawn"},
        {[](SmallFont& file) { file.glyphs[1].code = 'a'; }, "has glyphs out of order"},
        {[](SmallFont& file) { file.glyphs[3].width = 4; }, "has a glyph outside its picture"},
        {[](SmallFont& file) { file.font.kerning = ~0u; }, "has kerning outside itself"},
        {[](SmallFont& file) { file.pairCount = 0x40000001; }, "has kerning outside itself"}};
    for (const auto& [damage, why] : kCases)
    {
        const ObjectLog log;
        SmallFont file;
        damage(file);
        EXPECT_FALSE(FONT_openFile(std::as_writable_bytes(std::span(&file, 1)), "hud.fnt"));
        EXPECT_EQ(log.text, "FONT_openFile - hud.fnt " + std::string(why) + ": refused\n");
    }
}

TEST(Font, of_the_match_stands_on_its_line_and_has_its_own_pairs)
{
    const Font& font = FONT_getMatchFont();
    const FontGlyph& letter = *FONT_findGlyph(font, 'L');
    const auto ink = [&](int x, int y)
    { return SHAPE_getPixel(font.picture(), letter.x + x, letter.y + y, 0); };
    // The foot of the L is on the base line, its lower bar is full ink and its upper right corner
    // is empty.
    EXPECT_EQ(letter.offsetY + letter.height, font.ascent);
    EXPECT_EQ(ink(letter.width / 2, letter.height - 1), 15u);
    EXPECT_EQ(ink(letter.width - 1, 0), 0u);

    EXPECT_EQ(FONT_getKerning(font, *FONT_findGlyph(font, ','), '1'), -1);
    EXPECT_LT(FONT_getKerning(font, *FONT_findGlyph(font, 'V'), 'A'), 0);
    EXPECT_EQ(FONT_getKerning(font, *FONT_findGlyph(font, 'V'), 'V'), 0);
}

TEST_F(GlyphRenderer, draws_a_text_in_one_draw_and_a_very_long_one_in_more)
{
    std::vector<std::vector<float>> corners;
    std::vector<std::uint16_t> indices;
    system->onDraw = [&](const GpuDraw& call)
    {
        const auto* words = static_cast<const float*>(call.vertices);
        // A vertex is seven words: x, y, 0, 1, colour, and the place in the texture.
        corners.emplace_back(words, words + call.vertexCount * 7);
        indices.assign(call.indices, call.indices + call.count);
    };
    FONT_print(font, 0, 0, "not yet prepared");
    // The colour is compared as a float too, and a word of 0 is the float 0. The calls before and
    // after this line must draw nothing.
    FONT_prepare(font).colour = 0;
    FONT_print(font, 0, 0, "");
    FONT_print(font, 10, 20, "ab");
    ASSERT_EQ(corners.size(), 1u);
    EXPECT_EQ(indices, (std::vector<std::uint16_t>{0, 1, 3, 3, 1, 2, 4, 5, 7, 7, 5, 6}));
    // Three of the eight corners are enough. The first is at 10 + 1, 20 + 3, and its place in the
    // picture is half a pixel inside, at 1.5 of 16.
    corners[0].resize(21);
    // The picture has grown to four rows.
    EXPECT_EQ(corners[0],
              (std::vector<float>{11, 23, 0, 1, 0, 1.5f / 16, 1.5f / 4, 15, 23, 0, 1, 0, 5.5f / 16, 1.5f / 4,
                                  15, 25, 0, 1, 0, 5.5f / 16, 3.5f / 4}));

    FONT_print(font, 0, 0, std::string(1030, 'a'));
    ASSERT_EQ(corners.size(), 3u);
    // Four corners of seven floats make 28 for a letter, and none may be lost where the text is
    // split.
    EXPECT_EQ(corners[1].size() + corners[2].size(), 1030u * 28);
    FONT_release(font);
}

TEST_F(GlyphRenderer, makes_one_texture_for_a_font_in_the_format_that_is_set)
{
    FONTRENDER_setTextureFormat(ShapeCode::a4r4g4b4); // not as deep as the display
    // Preparing twice must not make a second texture, and the second release below must do no
    // harm.
    FONT_prepare(FONT_prepare(font));
    FONTRENDER_setTextureFormat(ShapeCode::none);
    EXPECT_EQ(system->textures, 1);
    EXPECT_EQ(SHAPE_getPixelDataSize(*font.prepared.texture->GetShape()), 16u * 4 * 2);
    FONT_release(font);
    FONT_release(font);
    EXPECT_EQ(system->textures, 0);
}
