#include "system/timer.h"
#include "system/periodic.h"

#include <gtest/gtest.h>

static int s_short, s_long;
static std::atomic<int> s_ticks;

static void countTick()
{
    ++s_ticks;
}
static void countShort()
{
    ++s_short;
}
static void waitLong()
{
    TIMER_wait(10);
    ++s_long;
}

TEST(Timer, callsBackOnceATickWhileTasksRunInTheWait)
{
    TIMER_init();
    SYNCTASK_add(countShort, 5, 0);
    SYNCTASK_add(waitLong, 0, 0);
    ASSERT_TRUE(TIMER_addcallback(countTick));
    const std::uint32_t begin = TIMER_getticks();
    TIMER_wait(20);
    const int ticks = int(TIMER_getticks() - begin);
    EXPECT_NEAR(s_ticks, ticks, 5);
    EXPECT_GE(s_short, 2);
    EXPECT_GE(s_long, 1);
    TIMER_removecallback(countTick);
    SYNCTASK_remove(waitLong);
    SYNCTASK_remove(countShort);
    TIMER_shutdown();
}
