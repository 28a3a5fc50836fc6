/*
 * Takes a 64-bit stamp apart: a random draw in the upper half, the local time packed below it from
 * second up to year. Seeding alike before the stamp and before the draw makes both meet the same
 * number.
 */
#include "system/stamp.h"
#include "platform/clock.h"
#include "system/random.h"

#include <gtest/gtest.h>

TEST(Stamp, holds_the_time_and_a_draw)
{
    LocalTime before, after;
    std::uint64_t stamp;
    std::uint32_t draw;
    do // once more when a second ends in between
    {
        before = PLATFORM_localTime();
        RAND_seed(7);
        stamp = TIME_stamp();
        RAND_seed(7);
        draw = RAND_next();
        after = PLATFORM_localTime();
    } while (before.second != after.second);

    EXPECT_EQ(stamp >> 32, draw);
    EXPECT_EQ(stamp & 63, unsigned(after.second));
    EXPECT_EQ(stamp >> 6 & 63, unsigned(after.minute));
    EXPECT_EQ(stamp >> 12 & 31, unsigned(after.hour));
    EXPECT_EQ(stamp >> 17 & 31, unsigned(after.day));
    EXPECT_EQ(stamp >> 22 & 15, unsigned(after.month));
    // Six bits hold the year: 2004 gives 104 % 64 = 40.
    EXPECT_EQ(stamp >> 26 & 63, unsigned(after.year - 1900) % 64);
}
