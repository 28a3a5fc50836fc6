/*
 * Checks how a text is sized, placed and written into a shape. The fixture puts its own renderText
 * into the global hooks, which notes each call and writes four known coverages. SHAPE_drawText
 * calls it at 0,0 to measure where a place is still to be found, then once more to draw, so the
 * notes show every size that was tried.
 */
#include "qvgl/font/shape_text.h"
#include "qvgl/shape/shapes.h"

#include <gtest/gtest.h>

namespace
{

std::string s_calls;

// Every text is four pixels of rising coverage, and says that it is twice as wide as its size.
class TextInShapes : public testing::Test
{
protected:
    TextInShapes()
    {
        gShapeTextHooks.renderText = [](SHAPE& coverage, const ShapeText& text)
        {
            s_calls +=
                std::to_string(text.size) + "@" + std::to_string(text.x) + "," + std::to_string(text.y) + " ";
            int x = text.x;
            for (const std::uint32_t covered : {0, 1, 126, 0xF0})
                SHAPE_setPixel(coverage, x++, text.y, 0, covered);
            return ShapeTextSize{2 * text.size, 1};
        };
    }
    ~TextInShapes() override { gShapeTextHooks = m_hooks; }

private:
    // Initialised before the constructor's body runs, so it holds the hooks from before the
    // change.
    const ShapeTextHooks m_hooks = gShapeTextHooks;
};

} // namespace

TEST_F(TextInShapes, shrinks_until_it_fits)
{
    // A text is twice its size wide and must stay below the width: in 8 pixels size 4 fails and
    // size 3 passes, centred at (8 - 6) / 2 = 1. Size 2 is drawn even if it does not fit. With
    // both places given nothing is measured, and -1 is a place like others.
    const std::pair<ShapeText, const char*> kCases[] = {
        {{.size = 5, .shrink = true}, "5@0,0 4@0,0 3@0,0 3@1,2 "},
        {{.size = 5, .shrink = true, .widthAllowance = 1}, "5@0,0 4@0,0 4@0,2 "},
        {{.size = 3, .shrink = true, .heightAllowance = -4}, "3@0,0 2@0,0 2@2,2 "},
        {{.size = 6}, "6@0,0 6@-2,2 "},
        {{.size = 121, .x = 3, .y = -1}, "3@3,-1 "}};
    for (const auto& [text, calls] : kCases)
    {
        s_calls.clear();
        SHAPE_drawText(*shapeOf({8, 5}), text);
        EXPECT_EQ(s_calls, calls);
    }
}

TEST_F(TextInShapes, becomes_colour_or_coverage_by_the_format)
{
    // In colour, alpha is the coverage plus 0x80, at most 0xFF, and no coverage gives 0. Formats
    // of 4 bits keep the upper half, so 126 becomes 7. The old 9s are wiped out.
    const std::pair<ShapeCode, Pixels> kCases[] = {
        {ShapeCode::a8r8g8b8, {0, 0x81123456, 0xFE123456, 0xFF123456}},
        {ShapeCode::a4r4g4b4, {0, 0x8135, 0xF135, 0xF135}},
        {ShapeCode::p8, {0, 1, 126, 0xF0}},
        {ShapeCode::p4, {0, 0, 7, 15}},
        {ShapeCode(0x01), {0, 0, 7, 15}},
        {ShapeCode(0x18), {0, 0, 15, 7}}};
    for (const auto& [code, pixels] : kCases)
    {
        const OwnedShape shape = shapeOf(code, 4, 1, {9, 9, 9, 9});
        SHAPE_drawText(*shape, {.colour = 0x123456, .x = 0, .y = 0});
        EXPECT_EQ(pixelsOf(*shape), pixels) << std::hex << int(code);
    }
}

TEST_F(TextInShapes, shows_in_the_smaller_levels)
{
    // The lower row is empty: (126 + 0xF0) / 4 = 91, and then (0 + 91) / 2 = 45. In 4444 each
    // channel is averaged by itself, so 8 and 15 over four pixels become 2 and 3.
    const std::tuple<int, Pixels, std::uint32_t> kCases[] = {{8, {0, (126 + 0xF0) / 4}, 45},
                                                             {4444, {0x2333, 0x7777}, 0x4555}};
    for (const auto& [type, half, last] : kCases)
    {
        const OwnedShape shape = shapeOf({.width = 4, .height = 2, .type = type, .mips = 2});
        SHAPE_drawText(*shape, {.x = 0, .y = 0});
        EXPECT_EQ(pixelsOf(*shape, 1), half) << type;
        EXPECT_EQ(pixelsOf(*shape, 2), Pixels{last}) << type;
        EXPECT_EQ(ShapeCode(shape->code), SHAPE_codeForType(type));
    }
}
