/*
 * Checks that a table of text rows is read from tab-separated text, or made for a series of
 * strings. Parse takes the first line as column names, and replaces all rows that the table had. A
 * field that is empty or not understood keeps the value of the row before, and a last line without
 * a line end makes no row.
 */
#include "qvgl/font/layout_table.h"

#include <gtest/gtest.h>

using namespace QVGL;
using Rows = std::vector<TextLayoutRow>;

TEST(TextLayoutTable, is_read_from_a_text)
{
    // Numbers stop at the largest int, while a colour keeps its low 8 bits: 300 becomes 44. After
    // the line Credits, the names in the next line are read as data.
    constexpr int kMost = std::numeric_limits<int>::max();
    const std::pair<const char*, Rows> kCases[] = {
        {"x\ty\n1\t2\n", {}},
        {"FRAME", {}},
        {"FRAME\n10", {}},
        {"FRAME\tSTRINGID\r\n10\t3\r\n\t4\t9\n\n",
         {{.stringId = 3, .frame = 10}, {.stringId = 4, .frame = 10}, {.stringId = 4, .frame = 10}}},
        {"WIDTH\tHEIGHT\tY\tSHAPE\n +12px\tpx12\t99999999999999999999\t-\n", {{.y = kMost, .width = 12}}},
        {"A\tG\tB\n300\t-1\t0\n", {{.a = 44, .b = 0}}},
        {"JUSTIFY_Y\tJUSTIFY_X\nBottom\ttop\r\n left\tlefty\n",
         Rows(2, {.justifyX = Justify::top, .justifyY = Justify::bottom})},
        {"STRING\n7\n", {{.r = 7}}},
        {"note\tX\n1\t2\n", {{.x = 2}}},
        {"Credits\nFRAME\tX\n10\t5\n", {{}, {.frame = 10}}},
        {"\nX\n5\n", Rows(2)}};
    // It starts with nine rows to show that none of them survives.
    TextLayoutTable table = {Rows(9)};
    for (const auto& [text, rows] : kCases)
    {
        table.Parse(text);
        EXPECT_TRUE(table.rows == rows) << text;
    }
}

TEST(TextLayoutTable, is_made_for_a_series_of_texts)
{
    TextLayoutTable table;
    table.Create(2, 10, 20, 300, 40);
    EXPECT_TRUE(table.rows == (Rows{{10, 20, 300, 40, 0, 0}, {10, 20, 300, 40, 1, -1}}));
}
