/*
 * Checks the change of shapes from one format to another, with what hangs on them: smaller levels,
 * palettes, the swizzled order and compressed blocks. Most tests fill a small shape, call one
 * function and compare the pixels read back. Expected values are exact, so they fix the rounding
 * of each rule. Only the test of all pairs of formats compares roughly, since it is about what can
 * be reached and what is kept.
 */
#include "qvgl/shape/convert.h"
#include "qvgl/object/image.h"
#include "qvgl/shape/mips.h"
#include "qvgl/shape/palette.h"
#include "qvgl/shape/shapes.h"
#include "qvgl/shape/swizzle.h"

#include <gtest/gtest.h>

using enum ShapeCode;

TEST(ShapeConversion, changes_each_pixel_by_its_rule)
{
    struct Case
    {
        ShapeCode from;
        std::uint32_t pixel;
        ShapeCode to;
        std::uint32_t result;
    };
    // Channels lose their low bits on the way down and repeat their high bits on the way up: 0x84
    // becomes 16 in 5 bits and 0x84 again. From a1r5g5b5 to r8g8b8 the result is 0x86 instead, as
    // from the 33 that green has in 6 bits. Alpha needs 0x80 to set its single bit, and in r5g6b5
    // an alpha of 0 makes the pixel 0.
    const Case kCases[] = {{a8r8g8b8, 0x80FF8410, a1r5g5b5, 0xFE02},
                           {a8r8g8b8, 0x7FFF8410, a1r5g5b5, 0x7E02},
                           {a8r8g8b8, 0x01FF8410, r5g6b5, 0xFC22},
                           {a8r8g8b8, 0x00FF8410, r5g6b5, 0},
                           {a8r8g8b8, 0x1F2F3F4F, a4r4g4b4, 0x1234},
                           {a8r8g8b8, 0x11223344, r8g8b8, 0x223344},
                           {a8r8g8b8, 0x04080C10, a6r6g6b6, 0x0420C4},
                           {a8r8g8b8, 0x80FF0201, a2r10g10b10, 0xBFC02004},
                           {a8r8g8b8, 0x11223344, a8l8, 0x1122},
                           {a8r8g8b8, 0xFFFF0000, yuv, 0x5A52},
                           {a1r5g5b5, 0x7E02, a8r8g8b8, 0x00FF8410},
                           {a1r5g5b5, 0x7E02, r5g6b5, 0xFC22},
                           {a1r5g5b5, 0x7E02, r8g8b8, 0xFF8610},
                           {a1r5g5b5, 0xFE02, a4r4g4b4, 0xFF81},
                           {r5g6b5, 0xFC22, a1r5g5b5, 0xFE02},
                           {r5g6b5, 0xFC22, a8r8g8b8, 0xFFFF8610},
                           {r8g8b8, 0x223344, a4r4g4b4, 0xF234},
                           {a4r4g4b4, 0x1234, a8r8g8b8, 0x11223344},
                           {a6r6g6b6, 0xFE0001, a8r8g8b8, 0xFF820004},
                           {a2r10g10b10, 0x7FF02007, a8r8g8b8, 0x55FF0201},
                           {a8l8, 0x1122, a8r8g8b8, 0x11222222},
                           {yuv, 0x9060, a8r8g8b8, 0xFF785686},
                           {a8, 0x40, a8r8g8b8, 0x40FFFFFF},
                           {a8, 0x40, a4r4g4b4, 0x4FFF},
                           {p4High, 0xA, p8, 0xA},
                           {p8, 0x5A, p4High, 0xA}};
    for (const Case& test : kCases)
    {
        // Enough for the vectors and for what they leave over.
        const OwnedShape source = shapeOf(test.from, 19, 2, Pixels(38, test.pixel));
        const Pixels made = pixelsOf(*SHAPE_convert(source.get(), test.to));
        // The first pixel, the last one of the first row and one near the end of the second.
        for (const std::size_t i : {0, 18, 36})
            EXPECT_EQ(made[i], test.result) << "case " << &test - kCases << std::hex << ": " << made[i];
    }
}

TEST(ShapeConversion, reaches_every_format_with_all_levels_and_attachments)
{
    // Every pixel has the number 1, and palette entry 1 is made white, so the picture is white in
    // whatever format it gets.
    const OwnedShape source = shapeOf({5, 3, 4, 32, 2, 3, 64}, Pixels(15, 1));
    SHAPE_setPixel(*SHAPE_findPalette(*source), 1, 0, 0, 0xFFFFFFFF);
    // The pixels given above fill the full size alone, so the smallest level gets its own.
    SHAPE_setPixel(*source, 0, 0, 2, 1);
    const ShapeCode kAll[] = {p4High,   p4,       p8,          a1r5g5b5, r5g6b5, r8g8b8, a8r8g8b8,
                              a4r4g4b4, a6r6g6b6, a2r10g10b10, yuv,      a8l8,   dxt1,   dxt3};
    const ObjectLog log;
    for (const ShapeCode from : kAll)
        for (const ShapeCode to : kAll)
        {
            SCOPED_TRACE(testing::Message() << std::hex << int(from) << " to " << int(to));
            const auto hasNumbers = [](ShapeCode code) { return code == p4High || code == p4 || code == p8; };
            const OwnedShape made = SHAPE_convert(SHAPE_convert(source.get(), from).get(), to);
            // Colours cannot be turned back into numbers. Then there is no shape at all.
            ASSERT_EQ(made != nullptr, hasNumbers(from) || !hasNumbers(to));
            if (!made)
                continue;
            EXPECT_EQ(ShapeCode(made->code), to);
            EXPECT_EQ(SHAPE_findInfo(*made).size(), 3u);
            const OwnedShape colours = SHAPE_convert(made.get(), a8r8g8b8);
            // Only the upper four bits of each channel are compared, as narrow and compressed
            // formats lose the rest.
            EXPECT_EQ(SHAPE_getPixel(*colours, 4, 2, 0) & 0xF0F0F0F0, 0xF0F0F0F0);
            EXPECT_EQ(SHAPE_getPixel(*colours, 0, 0, 2) & 0xF0F0F0F0, 0xF0F0F0F0);
        }
    EXPECT_TRUE(MEM_checkall());
}

TEST(ShapeConversion, ends_the_program_at_a_format_that_it_does_not_know)
{
    // The death test runs in a fresh process, so the exit does not end this one.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(SHAPE_convert(shapeOf({1, 1}).get(), ShapeCode(0x13)), testing::ExitedWithCode(1), "");
}

TEST(ShapeConversion, swizzles_and_makes_levels_as_it_is_asked)
{
    const OwnedShape plain = shapeOf({4, 4, 32}, counting(16)), swizzled = SHAPE_swizzle(*plain);
    const OwnedShape mipped =
        SHAPE_converttype(swizzled.get(), a8r8g8b8, ShapeSwizzle::asSource, ShapeMips::all);
    EXPECT_TRUE(mipped->swizzled);
    // The numbers start at 0: the first four are 0, 1, 4 and 5, whose average is cut to 2.
    // Averaging neighbours in swizzled memory as if they lay in rows would give others.
    EXPECT_EQ(pixelsOf(*mipped, 1), (Pixels{2, 4, 10, 12}));
    const OwnedShape top = SHAPE_converttype(mipped.get(), a8r8g8b8, ShapeSwizzle::never, ShapeMips::none);
    // Back in plain order and without levels, 16 bytes in front and 4 x 4 pixels of 4 bytes must
    // be the same.
    EXPECT_EQ(std::memcmp(top.get(), plain.get(), 16 + 64), 0);
}

TEST(ShapePalette, has_colours_of_32_bits_whatever_it_keeps)
{
    // Some palettes have red in the lowest byte, so 0x332211 becomes 0xFF112233. In palette666
    // each byte holds 6 bits, and 0x20 grows to 0x82. Those without alpha are opaque.
    const std::tuple<ShapeCode, std::uint32_t, std::uint32_t> kCases[] = {
        {palette8888, 0x11223344, 0x11223344}, {palette888, 0x332211, 0xFF112233},
        {palette666, 0x01203F, 0xFFFF8204},    {palette565, 0xFC22, 0xFFFF8610},
        {palette1555, 0x7E02, 0x00FF8410},     {palette8565, 0x4000FC22, 0x40FF8610},
        {palette8555, 0x40007E02, 0x40FF8410}};
    for (const auto& [code, entry, colour] : kCases)
    {
        const ShapePalette colours = SHAPE_expandPalette(*shapeOf(code, 2, 1, {0, entry}));
        EXPECT_EQ(colours[1], colour) << std::hex << int(code);
        // Places beyond the entries of the palette are 0.
        EXPECT_EQ(colours[2], 0u);
    }
    EXPECT_EQ(SHAPE_expandPalette(*SHAPE_create({1, 1, 8, 24}))[255], 0x00FFFFFFu);
}

TEST(ShapeMips, average_colours_and_pick_numbers)
{
    // Each channel is averaged alone and cut down: alpha is (3 * 0xFF + 3) / 4 = 0xC0, while a
    // blue of 3 / 4 vanishes. A single alpha bit survives only if all four have it. Palette
    // numbers have no average, so the first pixel is taken, and r8g8b8 does the same.
    const std::tuple<ShapeCode, Pixels, std::uint32_t> kCases[] = {
        {a8r8g8b8, {0xFF000001, 0xFF000001, 0xFF00FF01, 0x03400000}, 0xC0103F00},
        {a1r5g5b5, {0xFFFF, 0xFFFF, 0x8000, 0x0000}, 0x3DEF},
        {r5g6b5, {0xFFFF, 0xFFFF, 0, 0}, 0x7BEF},
        {a4r4g4b4, {0xF00F, 0xF000, 0xF0F0, 0xF0F0}, 0xF073},
        {a8l8, {0xFF00, 0x00FF, 0, 0}, 0x3F3F},
        {p4, {7, 1, 2, 3}, 7},
        {r8g8b8, {0x123456, 0, 0, 0}, 0x123456}};
    for (const auto& [code, pixels, result] : kCases)
        EXPECT_EQ(pixelsOf(*SHAPE_halfSize(*shapeOf(code, 2, 2, pixels))), Pixels{result})
            << std::hex << int(code);
    EXPECT_FALSE(SHAPE_makeMips(*shapeOf(yuv, 2, 2)));
    // Halving a single pixel leaves a width of 0, not 1.
    EXPECT_EQ(int(SHAPE_halfSize(*shapeOf(p8, 1, 1))->width), 0);

    const OwnedShape mipped = SHAPE_buildMips(*shapeOf(p8, 16, 4, counting(64)), 9);
    // Nine levels are asked for, but 16 x 4 goes to 8 x 2 and 4 x 1 and stops where a side is 1.
    EXPECT_EQ(int(mipped->mips), 2);
    SHAPE_setPixel(*mipped, 0, 0, 2, 99);
    // An existing mip level is used, not computed again.
    EXPECT_EQ(pixelsOf(*SHAPE_halfSize(*mipped), 1), (Pixels{99, 4, 8, 12}));
}

// Fills one block of 4 x 4 pixels. dxt1 takes one value of 8 bytes; dxt3 and dxt5 take two, alpha
// before colour. More would run past the pixels.
static OwnedShape blockOf(ShapeCode code, std::vector<std::uint64_t> halves)
{
    OwnedShape shape = shapeOf(code, 4, 4);
    std::memcpy(SHAPE_getPixels(*shape), halves.data(), halves.size() * 8);
    return shape;
}

TEST(Dxt, is_decoded)
{
    // The first row has the places 0 to 3, between red and blue.
    constexpr std::uint64_t kFour = 0xE4'001F'F800, kThree = 0xE4'F800'001F;
    // The low 16 bits are the first colour. If it is the larger, places 2 and 3 lie between the
    // two; if it is the smaller, place 3 is clear. Equal colours leave all four opaque. dxt3 has 4
    // bits of alpha for each pixel, lowest first. In dxt5 the octal digits are places, last digit
    // first: between 0x80 and 0x10, place 2 is (6 * 0x80 + 0x10) / 7 = 0x70.
    const std::tuple<ShapeCode, std::vector<std::uint64_t>, Pixels> kCases[] = {
        {dxt1, {kFour}, {0xFFFC0204, 0xFF0402FC, 0xFF9F0261, 0xFF61029F}},
        {dxt1, {kThree}, {0xFF0402FC, 0xFFFC0204, 0xFF7C007C, 0}},
        {dxt1, {0xE4'F800'F800}, Pixels(4, 0xFFFC0204)},
        {dxt3, {0xF810, kFour}, {0x00FC0204, 0x110402FC, 0x889F0261, 0xFF61029F}},
        {dxt5, {07210ull << 16 | 0x1080, kFour}, {0x80FC0204, 0x100402FC, 0x709F0261, 0x2061029F}},
        {dxt5, {07620ull << 16 | 0x8010, kFour}, {0x10FC0204, 0x260402FC, 0x009F0261, 0xFF61029F}}};
    for (const auto& [code, halves, row] : kCases)
    {
        Pixels made = pixelsOf(*SHAPE_unpack(*blockOf(code, halves)));
        made.resize(4);
        EXPECT_EQ(made, row) << std::hex << halves[0];
    }
    const OwnedShape grown = SHAPE_unpack(*shapeOf(dxt1, 5, 7));
    // Blocks are whole, so 5 x 7 is unpacked as 8 x 8.
    EXPECT_EQ(std::pair(int(grown->width), int(grown->height)), std::pair(8, 8));
}

TEST(Dxt, is_encoded)
{
    constexpr std::uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF, kClear = 0x5FFFFFFF, kBlack = 0xFF000000;
    // Without clear pixels the larger colour comes first. A clear pixel needs the smaller one
    // first and place 3, so 0x57 reads as 3, 1, 1, 1. For black with a clear pixel the second
    // colour is 1, which keeps the order when the colours would be equal.
    const std::pair<Pixels, std::uint64_t> kCases[] = {
        {{kRed, kRed, kRed, kRed}, 0x0000'F800},
        {{kClear, 0, 0, 0}, 0xFFFFFFFF'0821'0000},
        {{kBlue, kRed, kRed, kBlue}, 0x41'001F'F800},
        {{kClear, kRed, kRed, kRed}, 0x57'F800'0000},
        {{kClear, kBlack, kBlack, kBlack}, 0x03'0001'0000},
        {{0xFFA80050, kBlue, kRed, 0xFF5000A8}, 0xC6'001F'F800},
        {{kRed, kClear, 0xFF780078, kBlue}, 0x2D'F800'001F}};
    for (const auto& [row, block] : kCases)
    {
        std::uint64_t made;
        std::memcpy(&made, SHAPE_getPixels(*SHAPE_convert(shapeOf(a8r8g8b8, 4, 1, row).get(), dxt1)), 8);
        EXPECT_EQ(made, block) << std::hex << made << " for " << block;
    }
    const OwnedShape withAlpha = SHAPE_convert(shapeOf(a8r8g8b8, 4, 1, {kClear, kRed}).get(), dxt5);
    // Asking for dxt5 gives dxt3. Its first byte holds the alpha of two pixels, 5 for the clear
    // one in the low half and F for the red one.
    EXPECT_EQ(ShapeCode(withAlpha->code), dxt3);
    EXPECT_EQ(SHAPE_getPixels(*withAlpha)[0], std::byte(0xF5));
}
