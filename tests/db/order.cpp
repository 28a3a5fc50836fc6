#include "db/order.h"

#include <gtest/gtest.h>

#include <numeric>

// The sort is not stable, but line-ups depend on where it puts rows with equal keys. The rows' keys are 0, 3,
// 2, 1, 0, 3 and so on.
TEST(DbOrder, equalRowsKeepTheirPlaces)
{
    const std::vector<int> kOrders[] = {
        {0, 4, 8, 12, 3, 7, 11, 2, 6, 10, 14, 1, 5, 9, 13},
        {4, 12, 0, 8, 11, 7, 3, 15, 6, 10, 2, 14, 5, 9, 13, 1},
        {12, 36, 32, 28, 4, 24, 20, 0,  8,  16, 19, 23, 11, 15, 31, 39, 27, 3, 7,  35,
         38, 6,  22, 26, 2, 34, 14, 30, 18, 10, 29, 33, 5,  25, 37, 21, 9,  1, 13, 17},
    };
    for (const std::vector<int>& expected : kOrders)
    {
        std::vector<int> rows(expected.size());
        std::iota(rows.begin(), rows.end(), 0);
        DB::SortInOrder(std::span(rows), [](int a, int b) { return a * 7 % 4 - b * 7 % 4; });
        EXPECT_EQ(rows, expected);
    }
}
