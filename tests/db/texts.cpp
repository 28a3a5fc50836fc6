/*
 * Checks the helpers that turn data into what a player reads: filled-in texts, the order of names,
 * and ages. The formatting cases bring their own text, while the lookups by TextId need the small
 * world loaded first.
 */
#include "db/texts.h"

#include "db/dates.h"
#include "db/names.h"
#include "small_world.h"

TEST(DbTexts, fillsPlaceholders)
{
    // Placeholders are filled one number after another, so a {1} brought in by the first argument
    // is filled by the second, but a {0} in the argument for {0} stays. A backslash before a
    // placeholder ends the filling from there on, and is kept.
    const std::pair<std::string, std::string> kCases[] = {
        {FEFMT_formatInt("{0} goals, {0} in total", 3), "3 goals, 3 in total"},
        {FEFMT_formatIntInt("{1} of {0}", 2, 5), "5 of 2"},
        {FEFMT_formatString("\\{0} and {0}", "x"), "\\{0} and {0}"},
        {FEFMT_formatString("{0} and \\{0}", "x"), "x and \\{0}"},
        {FEFMT_formatStringString("{0}-{1}", "{1}", "y"), "y-y"},
        {FEFMT_formatString("{0}{0}", "{0}"), "{0}{0}"},
        {FEFMT_formatInt("{{0}} {1}", -7), "{-7} {1}"},
        {FEFMT_formatChar("{0}", 'W'), "W"},
        {FEFMT_formatInt2("{2}{1}{0}", 1, "b", 3), "3b1"},
    };
    for (const auto& [text, expected] : kCases)
        EXPECT_EQ(text, expected);

    loadSmallWorld();
    EXPECT_EQ(DB::GetLocalizedText(TextId{30000103}), "Tenfold");
    EXPECT_EQ(DB::FormatLocalizedText2(TextId{1}, "a", "b"), "");
}

TEST(DbNames, haveAnOrderOfTheirOwn)
{
    const std::string_view kInOrder[] = {"", "\xC3\x89lan", "Z", "a", "ab", "abc", "b"};
    // Both views are references into one array, so their addresses give the expected order. An
    // entry compared with itself must give false.
    for (const std::string_view& a : kInOrder)
        for (const std::string_view& b : kInOrder)
            EXPECT_EQ(FE_stringLess(a, b), &a < &b) << a << " " << b;

    // Case and umlauts do not count here: Österreich sorts as if spelt with O, before Ottawa.
    const std::string_view kTeams[] = {"",      "Norwegen", "Österreich", "Ottawa",
                                       "Sudan", "Südkorea", "türkei",     "Ukraine"};
    for (const std::string_view& a : kTeams)
        for (const std::string_view& b : kTeams)
            EXPECT_EQ(FE_lettersLess(a, b), &a < &b) << a << " " << b;

    std::string name(63, 'a');
    EXPECT_EQ(FE_appendNameChar(name, 'b'), 64u);
    // A name is full at 64 bytes, so the c is dropped and the length stays.
    EXPECT_EQ(FE_appendNameChar(name, 'c'), 64u);
    EXPECT_EQ(name.back(), 'b');
}

TEST(DbDates, ageChangesOnTheBirthday)
{
    using DB::DateToDayNumber;
    EXPECT_EQ(DateToDayNumber(1, 1, 1900), 0);
    // The year 2000 has a 29 February, hence two days.
    EXPECT_EQ(DateToDayNumber(1, 3, 2000) - DateToDayNumber(28, 2, 2000), 2);
    // Together the two ages pin the game's present day to 15 or 16 April 2004.
    EXPECT_EQ(DB::AgeInYears(DateToDayNumber(15, 4, 1980)), 24);
    EXPECT_EQ(DB::AgeInYears(DateToDayNumber(17, 4, 1980)), 23);
}
