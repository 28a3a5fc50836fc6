#include "system/random.h"

#include <gtest/gtest.h>

// The figures come from a second program, written apart: another machine must draw the same.
TEST(Random, draws_the_same_numbers_everywhere)
{
    Random16 plain16{{{0, 0, 0, 0, 0, 0}}};
    Random32 plain32{{{0, 0, 0, 0, 0, 0}}};
    for (const int number : {0, 1, 7, 28, 84, 210, 462, 924})
    {
        EXPECT_EQ(plain16.next(), number);
        EXPECT_EQ(plain32.next(), std::uint32_t(number));
    }
    Random16 wrapping{{{0, 0, 0, 0, 0, 0xFFFF}}}; // the count goes through every word
    EXPECT_EQ(wrapping.next(), 0);
    EXPECT_EQ(wrapping, Random16({{{0, 0, 0, 0, 0, 0}}}));

    RAND_seed16(2004);
    RAND_seed(2004);
    std::uint32_t sum16 = 0, sum32 = 0;
    for (int draw = 0; draw < 100'000; ++draw)
    {
        sum16 = sum16 * 31 + std::uint32_t(RAND_next16());
        sum32 = sum32 * 31 + RAND_next();
    }
    EXPECT_EQ(sum16, 3398188736u);
    EXPECT_EQ(sum32, 3120305825u);

    Random15 simple{1};
    for (const int number : {41, 18467, 6334, 26500})
        EXPECT_EQ(simple.next(), number);
}
