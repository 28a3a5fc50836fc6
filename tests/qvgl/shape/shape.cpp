/*
 * Pins down how a shape lies in memory: the size computed from a plan, the bits of its header, the
 * place of a pixel in each layout and the chain of attachments behind the pixels. The expected
 * numbers are written as sums of header, pixels and padding, so a changed layout shows which part
 * moved. Later tests build on shapeOf, which clears the pixels before setting them, so that whole
 * shapes can be compared byte by byte.
 */
#include "qvgl/shape/shapes.h"
#include "qvgl/shape/swizzle.h"
#include "system/byte_order.h"

#include <gtest/gtest.h>

using enum ShapeCode;

TEST(Shape, has_the_size_of_its_plan)
{
    // The fields run width, height, type, palette bits, levels below the top, info bytes, name
    // room. Pixels are padded to 16 only when something follows them: 3 x 3 at 4 bits ends at 16 +
    // 3 * 2 = 22, so its palette begins at 32. Size 0 stands for a refused plan.
    const std::pair<ShapePlan, std::size_t> kCases[] = {
        {{1, 1, 0, 0, 4}, 16 + 4}, // no level below 1 x 1
        {{5, 3, 4, 0, 2}, 16 + 9 + 1 + 1},
        {{4, 2, 15, 32, 1}, 16 + 16 + 4}, // colours have no palette
        {{3, 3, 8, 18}, 32 + 16 + 768},
        {{3, 3, 4, 15, 0, 5, 64}, 32 + (16 + 32) + (8 + 5) + 80},
        {{2048, 2048, 32}, 16 + (16 << 20)},
        {{2048, 2048, 32, 0, 0, 0, 64}, 0}, // the name could not be reached
        {{0, 1}, 0},
        {{32768, 1}, 0},
        {{32000, 32000}, 0},
        {{1, 1, 33}, 0}};
    for (const auto& [plan, size] : kCases)
    {
        EXPECT_EQ(SHAPE_getSize(plan), size) << plan.width << " x " << plan.height << " x " << plan.type;
        EXPECT_EQ(SHAPE_create(plan) != nullptr, size != 0);
    }
}

TEST(Shape, lies_in_memory_as_in_files)
{
    const OwnedShape shape = SHAPE_create({3, 2, 8, 32, 1, 5, 64});
    shape->x = -2;
    shape->y = 3;
    shape->swizzled = true;
    const auto* bytes = reinterpret_cast<const std::byte*>(shape.get());
    const auto word = [&](std::size_t at) { return BYTES_readLittle<std::uint32_t>(bytes + at); };
    // The upper 24 bits are the distance to the next attachment, so 16 MB of pixels plus a header
    // can have nothing behind them.
    EXPECT_EQ(word(0), 32u << 8 | 0x7b);
    EXPECT_EQ(word(4), 2u << 16 | 3);
    // x has 12 bits, so -2 is 0xFFE, with the swizzle flag 0x2000 above it. The upper half holds y
    // and, in its top four bits, the level count.
    EXPECT_EQ(word(12), 0x1003'2FFEu);
    EXPECT_EQ(word(32), (16u + 1024) << 8 | 0x2a);
    // A new palette is an opaque grey ramp.
    EXPECT_EQ(word(48 + 4 * 7), 0xFF070707);
    EXPECT_EQ(SHAPE_findInfo(*shape).data(), bytes + 1072 + 8);
    EXPECT_EQ(SHAPE_findInfo(*shape).size(), 5u);
    // The info ends at 1072 + 8 + 5 = 1085, so the name is not aligned. Its stored room is 0, yet
    // 64 is reported.
    EXPECT_EQ(word(1085 + 4), 0x10u << 16);
    EXPECT_EQ(SHAPE_findNameText(*shape).size(), 64u);
}

TEST(Shape, finds_a_pixel_in_every_layout)
{
    struct Case
    {
        ShapeCode code;
        std::int16_t width, height;
        bool swizzled;
        int x, y, level;
        std::size_t bits;
    };
    // Swizzling interleaves the bits of x and y within squares of the smaller side: (17, 1) lies
    // one square of 256 pixels on, plus 3 for (1, 1). The r8g8b8 case stays in rows despite its
    // flag. A compressed level takes at least one block, however small it is.
    const Case kCases[] = {{a8r8g8b8, 64, 16, true, 17, 1, 0, (256 + 3) * 32},
                           {a8r8g8b8, 16, 64, true, 2, 17, 0, (256 + 6) * 32},
                           {r8g8b8, 4, 4, true, 1, 1, 0, 5 * 24},
                           {p4, 5, 3, false, 4, 1, 0, 24 + 16},
                           {p4, 5, 3, false, 1, 0, 1, 72 + 4},
                           {dxt1, 64, 64, false, 0, 0, 5, (256 + 64 + 16 + 4 + 1) * 64},
                           {dxt5, 8, 8, false, 0, 0, 3, (4 + 1 + 1) * 128},
                           {dxt3, 12, 12, false, 5, 5, 1, (9 + 3) * 128}};
    for (const Case& test : kCases)
    {
        const SHAPE head = {
            .code = test.code, .width = test.width, .height = test.height, .swizzled = test.swizzled};
        EXPECT_EQ(SHAPE_getPixelBitOffset(head, test.x, test.y, test.level), test.bits) << &test - kCases;
    }
}

TEST(Shape, sets_no_pixel_outside_a_level)
{
    const OwnedShape shape = shapeOf({4, 4, 8, 0, 2});
    // Level 1 is 2 x 2, so y = 2 is already outside it.
    for (const auto& [x, y, level] : {std::array{-1, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 2, 1}, {0, 0, 3}})
        SHAPE_setPixel(*shape, x, y, level, 9);
    EXPECT_EQ(std::count(SHAPE_getPixels(*shape), SHAPE_getPixels(*shape) + 21, std::byte(0)), 21);
}

TEST(Shape, keeps_its_picture_through_swizzling)
{
    for (const ShapePlan plan :
         {ShapePlan{8, 4, 8, 0, 3}, {4, 8, 16}, {8, 8, 32}, {6, 4, 32}, {4, 4, 24}, {4, 4, 4}})
    {
        const OwnedShape shape = shapeOf(plan, counting(64)), swizzled = SHAPE_swizzle(*shape);
        EXPECT_TRUE(swizzled->swizzled);
        EXPECT_EQ(pixelsOf(*swizzled), pixelsOf(*shape));
        // Unlike pixelsOf, this also compares the header and the lower levels.
        EXPECT_EQ(std::memcmp(SHAPE_unswizzle(*swizzled).get(), shape.get(), SHAPE_getSize(plan)), 0);
    }
    const OwnedShape palette = SHAPE_swizzle(*shapeOf(ShapeCode(0x21), 8, 1));
    EXPECT_EQ(SHAPE_getChainSize(*palette), MEM_getsize(palette.get()));
}

TEST(Shape, is_copied_with_all_its_attachments)
{
    // Two pixels that lie behind a tag, a table of one unit and a name with room for five letters.
    // clang-format off
    std::vector<std::uint32_t> words = {20 << 8 | 0x78, 1 << 16 | 2, 0, 0x1000, 68,
                                        8 << 8 | 'p', 't' | 'a' << 8 | 'g' << 16,
                                        16 << 8 | '|', 1, 7, 8,
                                        'i', 0x10 << 16 | 5, 0, 0, 0, 0,
                                        0x2222'1111};
    // clang-format on
    const auto& shape = *reinterpret_cast<const SHAPE*>(words.data());
    const OwnedShape copy = SHAPE_clone(shape);
    // Clearing the source shows that the copy does not read from it any more.
    words.assign(words.size(), 0);

    EXPECT_EQ(pixelsOf(*copy), (Pixels{0x1111, 0x2222}));
    EXPECT_EQ(SHAPE_findTagText(*copy), "tag");
    EXPECT_EQ(BYTES_readLittle<std::uint64_t>(SHAPE_findSubShapeTable(*copy).data()), 0x8'0000'0007u);
    EXPECT_STREQ(reinterpret_cast<const char*>(SHAPE_findNameText(*copy).data()), "QVGL");
    // The copy is packed anew: pixels end at 20 and are padded to 32, the tag takes 11 padded to
    // 16, the table 16, the name 16 + 5.
    EXPECT_EQ(SHAPE_getChainSize(*copy), 32u + 16 + 16 + 21);
    EXPECT_EQ(MEM_getsize(copy.get()), SHAPE_getChainSize(*copy));
}
