/*
 * Checks the texts of numbers, the way between UTF-8 and UTF-16 and the copying into fields of
 * fixed size. The conversions must bring back what went in, even halves of surrogate pairs, and
 * damaged UTF-8 must cost no more than the damaged part.
 */
#include "system/text.h"

#include <gtest/gtest.h>

using System::VornString;

TEST(Text, writesNumbersAsMenusReadThem)
{
    EXPECT_EQ(VornString::fromInt(0), "0");
    EXPECT_EQ(VornString::fromInt(INT32_MIN), "-2147483648");

    // Digits after the seventh decimal are cut, not rounded: 0.7f is really 0.69999998..., hence
    // 0.6999999. Infinity gives 0.0.
    const std::pair<float, const char*> cases[] = {
        {100.0f, "100.0"},
        {37.5f, "37.5"},
        {0.05f, "0.05"},
        {-0.5f, "-0.5"},
        {0.7f, "0.6999999"},
        {16777216.0f, "16777216.0"},
        {1.0f / 0.0f, "0.0"},
        {1e-9f, "0.0"},
        {-2.000001f, "-2.0000009"},
        {1e20f, "100000002004087734272.0"},
    };
    for (const auto& [value, text] : cases)
        EXPECT_EQ(VornString::fromFloat(value), text);
}

TEST(Text, losesNothingBetweenUtf8AndUtf16)
{
    const std::pair<std::string_view, std::u16string_view> cases[] = {
        {"Müller, Ωμέγα, 한국 €", u"Müller, Ωμέγα, 한국 €"},
        {"\U0001F3C6!", u"\U0001F3C6!"}, // beyond 16 bits: a pair
        {std::string_view("a\0b", 3), std::u16string_view(u"a\0b", 3)},
        {"\uFFFF\U00010000\U0010FFFF", u"\uFFFF\U00010000\U0010FFFF"},
    };
    for (const auto& [narrow, wide] : cases)
    {
        EXPECT_EQ(VornString::toWide(narrow), wide);
        EXPECT_EQ(VornString::fromWide(wide), narrow);
    }
    // Typed or cut texts may hold half a pair.
    const WideString halves = {0xDC00, 0xD800, u'x', 0xD83C};
    // The first two halves stand in the wrong order and form no pair; each must come back as it
    // was.
    EXPECT_EQ(VornString::toWide(VornString::fromWide(halves)), halves);
}

TEST(Text, answersMalformedUtf8With0AndGoesOn)
{
    // Stray, cut by the end, cut by a letter, too long a spelling, beyond the last character.
    for (const std::string_view bad : {"\x80", "\xC3", "\xE2\x82", "\xE2", "\xF0\x9F\x8F", "\xC0\xAF",
                                       "\xE0\x80\xAF", "\xF4\x90\x80\x80", "\xFF"})
    {
        // Decoding moves the view past what it has read, so it works on a copy.
        std::string_view text = bad;
        EXPECT_EQ(System::utf8Decode(text), 0u);
        EXPECT_TRUE(text.empty());
        // The whole damaged sequence yields one U+FFFD, and the letter that cuts it short is kept.
        EXPECT_EQ(VornString::toWide(std::string(bad) + "ok"), u"\uFFFDok");
    }
    std::string_view end;
    EXPECT_EQ(System::utf8Decode(end), 0u);
}

TEST(Text, fillsFieldsOfFixedSize)
{
    std::array<char16_t, 4> field;
    field.fill(u'#');
    // One of the four places is for the closing zero, so only "Aja" fits.
    EXPECT_EQ(WSTR_copy(field, u"Ajax"), 3u);
    EXPECT_EQ(WSTR_length(field.data()), 3u);
    // This one uses all four places and writes no zero when the text fills them.
    WSTR_ncopyfill(field, u"Ajax II");
    EXPECT_EQ(std::u16string_view(field.data(), 4), u"Ajax");
    WSTR_ncopyfill(field, u"A");
    EXPECT_EQ(std::u16string_view(field.data(), 4), std::u16string_view(u"A\0\0\0", 4));

    EXPECT_EQ(WSTR_fromnarrow("\xE4"), u"ä");
    // Only the low byte is kept: U+0141 becomes 0x41.
    EXPECT_EQ(WSTR_tonarrow(u"ä\u0141"), "\xE4\x41");
}
