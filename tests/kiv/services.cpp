#include "kiv/host/random.h"
#include "kiv/host/wide_text.h"
#include "kiv/stage.h"
#include "kiv/value/members.h"
#include "system/text.h"

TEST(KivMembers, keepTheOrderOfTheirBucketsThroughRemovalAndGrowth)
{
    Stage stage("");
    KivMemberTable table(2);
    const auto keys = [&]
    {
        std::string all;
        for (const auto& member : table.all())
            all += member.key->text;
        return all;
    };
    for (const char* name : {"a", "e", "D"}) // the first two are at home in bucket 1
        table.Set(name, KivUndefined);
    EXPECT_EQ(keys(), "Dae");
    table.Remove("A");
    EXPECT_TRUE(table.Find("E"));
    for (const char* name : {"i", "c", "h"})
        table.Set(name, KivUndefined);
    EXPECT_EQ(keys(), "hicDe");

    // "b@" and "aa" have one hash, and so have all their rows: no growth parts them.
    const auto nameOf = [](int bits)
    {
        std::string name;
        for (int i = 0; i < 6; ++i)
            name += bits >> i & 1 ? "b@" : "aa";
        return name;
    };
    for (int i = 0; i < 64; ++i)
        table.Set(std::string_view(nameOf(i)), KivMakeInteger(i).get());
    for (int i = 0; i < 64; ++i)
        EXPECT_EQ(table.Find(std::string_view(nameOf(i)))->as<KivScalar>()->bits, i);
}

TEST(KivRandom, isTheTwisterWithItsFirstSeeding)
{
    KivRandomSeed(4356);
    EXPECT_EQ(KivRandom(), 3510405877u);
    EXPECT_EQ(KivRandom(), 4290933890u);
}

TEST(KivWideText, formats)
{
    const auto printed = [](const char16_t* format, auto... values)
    {
        char16_t text[24];
        const int length = KivSwprintf(text, format, values...);
        EXPECT_EQ(WSTR_length(text), std::size_t(length));
        return std::string(System::VornString::fromWide(text));
    };
    EXPECT_EQ(printed(u"%s|%-4s|%3S", nullptr, u"é", "ab"), "(null)|é   | ab");
    EXPECT_EQ(printed(u"%5d|%05d|%+d|%+i", -42, -42, 1, 0), "  -42|-00042|+1| 0");
    EXPECT_EQ(printed(u"%#x|%X|%#o|%u", 255, 255, 8, -1), "0xff|FF|010|4294967295");
    EXPECT_EQ(printed(u"%f|%.2f|%e", 0.5, -1.05, 2.75), ".500000|-1.05|2");
    EXPECT_EQ(printed(u"%*c%C%%%p%", 3, u'é', 'x', reinterpret_cast<void*>(0xAB)), "  éx%000000ab");
    EXPECT_EQ(printed(u"%-99999999999d", 1), "1" + std::string(22, ' '));
    EXPECT_EQ(KivWideToEscapedAscii(u"A\\x☺\\"), "A\\x005cx\\x263a\\");
}
