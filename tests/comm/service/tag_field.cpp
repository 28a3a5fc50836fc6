#include "comm/service/tag_field.h"

#include <gtest/gtest.h>

namespace
{

TEST(TagField, putsReplacesAndDeletesLines)
{
    char body[24] = "";
    EXPECT_EQ(TagFieldPut(body, "name=Ann"), 8);
    EXPECT_EQ(TagFieldPutInt(body, "N", -5), 4);
    EXPECT_STREQ(body, "name=Ann\nN=-5\n");
    EXPECT_EQ(TagFieldPut(body, "NAME=Bo\nN=6"), 7); // only the first line is written
    EXPECT_STREQ(body, "NAME=Bo\nN=-5\n");
    EXPECT_EQ(TagFieldPut(body, "NAME=Bo"), 0);
    EXPECT_EQ(TagFieldPut(body, " X=1"), -1);

    // 23 characters fit.
    EXPECT_EQ(TagFieldPut(body, "A=12345678"), -1);
    EXPECT_EQ(TagFieldPut(body, "NAME=123456789012345"), -1);
    EXPECT_STREQ(body, "NAME=Bo\nN=-5\n");
    EXPECT_EQ(TagFieldPut(body, "A=1234567"), 9);
    EXPECT_STREQ(body, "NAME=Bo\nN=-5\nA=1234567\n");

    EXPECT_EQ(TagFieldDelete(body, "n"), 0);
    EXPECT_EQ(TagFieldDelete(body, "n"), -1);
    EXPECT_STREQ(body, "NAME=Bo\nA=1234567\n");
    EXPECT_EQ(TagFieldPutString(body, "", "a b"), 5);
    EXPECT_STREQ(body, "\"a b\"\n");

    char merged[64] = "B=1\nC=2"; // the last line lacks its line feed
    EXPECT_EQ(TagFieldMerge(merged, "\n A=3\r\nb=4\n~A=5\n=\nD=6\n"), 3);
    EXPECT_STREQ(merged, "b=4\nC=2\nA=3\n~A=5\n");
}

TEST(TagField, findsTagsAtTheStartOfEntriesOnly)
{
    constexpr std::string_view kBody = "XN=1\nT=\"N\"\nn: 2\nN=3\nLAST=4";
    EXPECT_EQ(TagFieldFind(kBody, "N"), "2");
    EXPECT_EQ(TagFieldFind(kBody, "last"), "4");
    EXPECT_EQ(TagFieldFind(kBody, "LAS"), std::nullopt);
    EXPECT_EQ(TagFieldFind("N", "N"), std::nullopt);
    EXPECT_EQ(TagFieldFind("N=", "N"), "");
}

TEST(TagField, writesValuesThatReadBack)
{
    std::array<char, 200> body;
    const auto value = [&](auto put, auto... arguments)
    {
        body[0] = '\0';
        EXPECT_GT(put(body, "V", arguments...), 0);
        return TagFieldFind(body.data(), "V");
    };
    const TagValue flags = value(TagFieldPutFlags, 0xC0000003u);
    EXPECT_EQ(flags, "@A3"); // bit 31 has no letter
    EXPECT_EQ(TagFieldGetFlags(flags), 0x40000003u);
    const TagValue address = value(TagFieldPutAddr, 0xC0A80114u);
    EXPECT_EQ(address, "192.168.1.20");
    EXPECT_EQ(TagFieldGetAddr(address), 0xC0A80114u);
    EXPECT_EQ(value(TagFieldPutToken, 0x20206162u), "ab");
    EXPECT_EQ(TagFieldGetToken("ab"), 0x20206162u);
    EXPECT_EQ(TagFieldGetToken(" ab", 7), 7u);
    const TagValue date = value(TagFieldPutDate, 1709210096u);
    EXPECT_EQ(date, "2024.2.29 12:34:56");
    EXPECT_EQ(TagFieldGetDate(date), 1709210096u);

    struct Text
    {
        const char *text, *encoded;
    };
    for (const Text& one : {Text{"Ann", "Ann"},
                            {"a b", "\"a b\""},
                            {"\"50%\"\n=:", "%2250%25%22%0a%3d%3a"},
                            {"p\xC3\xA4", "p%c3%a4"},
                            {"'tis'", "%27tis'"},
                            {"", ""}})
    {
        const TagValue encoded = value(TagFieldPutString, TagValue(one.text));
        EXPECT_EQ(encoded, one.encoded);
        EXPECT_EQ(TagFieldGetString(encoded, 100), one.text);
    }

    std::array<std::byte, 3> bytes{std::byte(0), std::byte(0xAB), std::byte(0x7F)}, read;
    const TagValue binary = value(TagFieldPutBinary, std::span<const std::byte>(bytes));
    EXPECT_EQ(binary, "$00ab7f");
    EXPECT_EQ(TagFieldGetBinary(binary, {}), 3);
    EXPECT_EQ(TagFieldGetBinary(binary, read), 3);
    EXPECT_EQ(read, bytes);
    EXPECT_EQ(TagFieldGetBinary("00", read), -1);

    // 'a' = 0x61: rotated 0x0B, with 'K' 0x40. 'b' = 0x62: 0x22 rotated 0x11, with 'L' 0x5D.
    const TagValue scrambled = value(TagFieldPutScrambled, "KL", "ab");
    EXPECT_EQ(scrambled, "$405d");
    EXPECT_EQ(TagFieldGetScrambled(scrambled, "KL"), "ab");
}

TEST(TagField, takesTheDefaultForWhatIsMissingOrMalformed)
{
    EXPECT_EQ(TagFieldGetInt({}, 7), 7);
    EXPECT_EQ(TagFieldGetInt("x", 7), 0);
    EXPECT_EQ(TagFieldGetInt("+12x", 7), 12);
    EXPECT_EQ(TagFieldGetInt("99999999999", 7), 7);
    EXPECT_EQ(TagFieldGetAddr("1.2.3", 7), 7u);
    EXPECT_EQ(TagFieldGetString({}, 4, "default"), "def");
    EXPECT_EQ(TagFieldGetString("abcd", 4), "abc");
    EXPECT_EQ(TagFieldGetString("ab%c3%a4", 4), "ab"); // half a character is none
    EXPECT_EQ(TagFieldGetItem("\"a b,c%2cd,e\"", 10, "", 1, ','), "c,d");
    EXPECT_EQ(TagFieldGetItem("a,b", 10, "none", 2, ','), "none");
    for (const char* date : {"2100.1.1 0:00:00", "1969.12.31 0:00:00", "2024.13.1 0:00:00",
                             "2023.2.29 0:00:00", "2024.1.1 24:00:00", "2024.1.1", "soon", ""})
        EXPECT_EQ(TagFieldGetDate(date, 7), 7u) << date;
    EXPECT_EQ(TagFieldGetDate("$10", 7), 16u);
    EXPECT_EQ(TagFieldGetDate("1234 seconds", 7), 1234u);
    EXPECT_EQ(TagFieldGetDate("2024-02-29 12:34:56"), 1709210096u);
}

TEST(TagField, unpacksRecords)
{
    std::array<std::byte, 14> record;
    record.fill(std::byte(0xEE));
    EXPECT_EQ(TagFieldGetStruct("7f,-2,Bo%20,1,2,3,4", record, "#kind=b1a#change=w4sb*"), 14);
    const std::array<std::uint8_t, 14> expected{0x7F, 0xEE, 0xFE, 0xFF, 'B', 'o', ' ', 0, 1, 2, 3, 4, 0, 0};
    EXPECT_EQ(std::memcmp(record.data(), expected.data(), 14), 0);
    EXPECT_EQ(TagFieldGetStruct("1", std::span(record).first(3), "l"), 0); // doesn't fit
}

} // namespace
