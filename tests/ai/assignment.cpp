// That the answer is the cheapest is checked by shape_check.sh. Here: which of equals it is, and the limit.

#include "ai/team/space/assignment.h"

#include <gtest/gtest.h>

TEST(Assignment, tiesAndTheStepLimit)
{
    // The costs are listed row by row. For three the cheapest choice is 1 + 2 + 2 = 5, with
    // columns 1, 0 and 2; the minima of the rows alone would give column 1 twice.
    const std::vector<int> three = {4, 1, 3, 2, 0, 5, 3, 2, 2}, equal(25, 7);
    const struct
    {
        std::vector<int> costs;
        // Seven steps are just enough for the 5 by 5 case of equal costs. With six the columns are
        // the same, but the solver reports failure.
        int limit;
        bool solved;
        std::vector<int> columns;
    } kCases[] = {
        {{}, 1, true, {}},
        {{-5}, 1, true, {0}},
        {three, 5000, true, {1, 0, 2}},
        {three, 1, false, {1, 1, 2}},
        {three, 0, false, {-1, 1, 2}},
        {equal, 7, true, {4, 0, 3, 1, 2}},
        {equal, 6, false, {4, 0, 3, 1, 2}},
        {{1, 2, 3, 2, 4, 6, 3, 6, 9}, 5000, true, {2, 1, 0}},
        {std::vector(51 * 51, 0), 5000, false, std::vector(51, -1)},
    };
    for (const auto& expected : kCases)
    {
        std::vector<int> columns(expected.columns.size(), -1);
        EXPECT_EQ(ASSIGN_solveFlat(expected.costs, columns, expected.limit), expected.solved)
            << expected.limit;
        EXPECT_EQ(columns, expected.columns);
    }
}
