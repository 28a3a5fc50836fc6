#include "shell/clock.h"

#include <gtest/gtest.h>

TEST(FrameClock, losesNothingInAMinute)
{
    FrameClock clock;
    std::uint64_t now = 1;
    int frames = 0;
    clock.advance(now, true);
    while (now <= 60'000'000'000)
    {
        now += 1'234'567; // passes that fit no frame
        clock.advance(now, true);
        for (; clock.due(); clock.take())
            ++frames;
    }
    EXPECT_EQ(frames, 3600);
}

TEST(FrameClock, standsStillAndForgetsLongStalls)
{
    constexpr std::uint64_t kSecond = 1'000'000'000;
    FrameClock clock;
    clock.advance(kSecond, true);
    clock.advance(kSecond * 5 / 4, true);
    EXPECT_EQ(clock.due(), 15);
    clock.advance(kSecond * 9, false); // paused
    EXPECT_EQ(clock.due(), 15);
    EXPECT_EQ(clock.next(), kSecond * 9 + kSecond / 60 + 1) << "menus go on at their pace";
    clock.advance(kSecond * 9 + kSecond / 120, true); // half a frame
    EXPECT_EQ(clock.next(), kSecond * 9 + kSecond / 120);
    clock.drop();
    EXPECT_EQ(clock.due(), 0);
    EXPECT_NEAR(clock.fraction(), 32768, 1);
    EXPECT_NEAR(double(clock.next()), kSecond * 9 + kSecond / 60.0, 2);
    clock.advance(kSecond * 1000, true);
    EXPECT_EQ(clock.due(), 60);
}
