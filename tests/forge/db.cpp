/*
 * Checks the readers for table rows, schemas and language texts by the faults they report. Each
 * reader takes a file name with its text and adds its faults to a list, with the name and mostly
 * the line in front. It goes on after a fault, so one text can show several, and their order
 * counts as well.
 */
#include "forge/db/db_source.h"

#include <gtest/gtest.h>

using Forge::Faults;

// The id and the side form the key together, so rows may agree in one of them.
static const std::string kSchema =
    "database main\ntable t\n id int key\n side int key\n small 0..7\n x float\n name string";

TEST(ForgeDb, saysWhatIsWrongWithRows)
{
    // The order differs from that of the schema, as cells are matched to columns by the names in
    // the first line.
    const std::string head = "name,id,small,x,side\n";
    const struct
    {
        std::string text;
        Faults faults;
    } kCases[] = {
        {head + "\"O\"\"Hara, Jim\",-1,7,0.5,1\r\n,1,0,-3,2\n\n,1,0,-3,1", {}},
        {head + "a,1,8,0,1", {"t.csv:2: small: 8 is not within 0..7"}},
        {head + "a,1.5,-1,x,1",
         {"t.csv:2: id: \"1.5\" is no whole number", "t.csv:2: small: -1 is not within 0..7",
          "t.csv:2: x: \"x\" is no number"}},
        {head + "a,,1,0,1", {"t.csv:2: id: \"\" is no whole number"}},
        {head + "a,1,1,0,1\nb,1,2,0,1", {"t.csv:3: has the same keys as line 2"}},
        {head + "a,1,1,0", {"t.csv:2: has 4 cells, not 5"}},
        {head + "\"a,1,1,0,1", {"t.csv:2: a quote is left open"}},
        {head + "\xE9,1,1,0,1", {"t.csv:2: is no UTF-8"}},
        {"id,side,smal,x,id,name",
         {"t.csv:1: the table has no column \"smal\"", "t.csv:1: id stands there twice",
          "t.csv:1: lacks the column small"}},
    };
    Faults none;
    const std::vector<Forge::TableSchema> tables = Forge::readSchema({"schema.txt", kSchema}, none);
    ASSERT_EQ(none, Faults());
    for (const auto& expected : kCases)
    {
        Faults faults;
        Forge::readRows(tables[0], {"t.csv", expected.text}, faults);
        EXPECT_EQ(faults, expected.faults) << expected.text;
    }
}

TEST(ForgeDb, saysWhatIsWrongWithTheSchema)
{
    Faults faults;
    Forge::readSchema(
        {"s",
         "table t\n\ndatabase d // the world\ntable u lines f.txt\n a int\n a int\n b 0..0\n c string key"
         "\ntable u\n"},
        faults);
    // Empty lines count for the line numbers. The last fault concerns the table as a whole and
    // names no line: the string column c was refused, so u is left without one.
    EXPECT_EQ(faults, (Faults{"s:1: is no \"table NAME [lines FILE] [spare N]\" below a \"database NAME\"",
                              "s:6: u has a column a already",
                              "s:7: is no \"COLUMN int|0..N|float|string [key]\" below a table",
                              "s:8: is no \"COLUMN int|0..N|float|string [key]\" below a table",
                              "s:9: there is a table u already",
                              "s: u has lines for rows and needs a number and a string"}));
}

TEST(ForgeDb, readsTextsAndWhoNamesThem)
{
    Faults faults;
    const Forge::LanguageSource language = Forge::readLanguage(
        {"e.txt", "// English\nlanguage eng\n\n600 Goal\\nkeeper {0}\n7\n600 Twice\nx y\n"}, faults);
    EXPECT_EQ(language.code, "eng");
    // The first text with an id stays, the backslash and "n" become a line break, and an id alone
    // on its line has an empty text.
    EXPECT_EQ(language.texts, (std::map<std::int32_t, std::string>{{600, "Goal\nkeeper {0}"}, {7, ""}}));
    EXPECT_EQ(faults, (Faults{"e.txt:6: there is a text 600 already", "e.txt:7: \"x\" is no text id"}));

    std::map<std::int32_t, std::string> places;
    Forge::findTextIds({"a.cpp", "f(TextId{12}, TextId{600 + place}); // TextId{13}\nTextId{12}; TextId{-4}"},
                       places);
    // Id 12 keeps the first place that names it. A sum is no plain id, and the 13 stands in a
    // comment, so neither is listed.
    EXPECT_EQ(places, (std::map<std::int32_t, std::string>{{12, "a.cpp:1"}, {-4, "a.cpp:2"}}));
}
